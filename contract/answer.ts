/** The answers of servers, which may be broken or mean harm. */
import { Fault } from './fault'

/** Bytes that an answer may take in memory. No honest server comes near; another one would fill all that there is. */
const longest = 200_000_000

/** Passes an answer on as it comes, and gives up one without end. */
export async function* withinMemory<Chunk extends Uint8Array>(answer: AsyncIterable<Chunk> | Chunk[]) {
  let size = 0
  for await (const chunk of answer) {
    size += chunk.length
    if (size > longest) throw new Fault('AnswerTooLong')
    yield chunk
  }
}
