/** Patterns of users may take for ever on some texts: they are tried apart from the page, and not for long. */
const patience = 5000

const script = 'onmessage = ({ data: [pattern, text] }) => postMessage(new RegExp(pattern).exec(text))'

/** Answers what `exec` does. */
export async function matchPattern(pattern: string, text: string, signal: AbortSignal): Promise<string[] | null> {
  new RegExp(pattern) // tells what is wrong with it
  const worker = new Worker(`data:text/javascript,${encodeURIComponent(script)}`)
  let timer: ReturnType<typeof setTimeout> | undefined
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }) => resolve(data)
      worker.onerror = ({ message }) => reject(new Error(message))
      signal.addEventListener('abort', () => reject(signal.reason))
      timer = setTimeout(reject, patience, '正则表达式耗时过长，已停止')
      worker.postMessage([pattern, text])
    })
  } finally {
    clearTimeout(timer)
    worker.terminate()
  }
}
