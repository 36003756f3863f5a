/** The lines of a program's output as a terminal shows them. */

/** Colours, and what moves the cursor or names the window. */
const codes = /\x1b(\[[\d;?]*[a-z]|\][^\x07\x1b]*(\x07|\x1b\\))/gi

/** Of a line that writes itself over by "\r", what stands there in the end. */
export function printedText(line: string): string {
  const texts = line.replace(codes, '').split('\r')
  return texts.findLast(text => text.trim()) ?? ''
}
