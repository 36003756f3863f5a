// Runs until it is stopped, or until a line says "crash".
console.log('ready')
process.stdin.on('data', data => {
  if (String(data).includes('crash')) process.exit(3)
})
