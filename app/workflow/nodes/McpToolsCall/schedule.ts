/** Lets a tool of a server work. */
import type { NodeScheduler } from '../../scheduler'
import { runWork } from '../../work'
import { callTool } from './server'

export interface McpToolsCallData {
  serverUrl: string
  selectedTool: string
}

const check = ({ serverUrl, selectedTool }: Partial<McpToolsCallData>) => {
  if (!serverUrl || !selectedTool) throw 'MCP服务器地址或工具未配置'
}

/** The first bytes of each kind. */
const kinds: [ext: string, start: string][] = [
  ['png', '\x89PNG'],
  ['jpeg', '\xff\xd8\xff'],
  ['gif', 'GIF'],
]

function decode(base64: string) {
  try {
    return atob(base64)
  } catch {
    return ''
  }
}

/** Keeps an image as a file; what is no Base64, such as an address, stays as it is. */
async function saveImage(data: string) {
  const bytes = decode(data)
  if (!bytes) return data
  const ext = kinds.find(([, start]) => bytes.startsWith(start))?.[0] ?? 'jpg'
  const content = Uint8Array.from(bytes, letter => letter.charCodeAt(0))
  return $mapi.file.hubSaveContent({ content }, { ext })
}

export const mcpToolsCallScheduler: NodeScheduler = {
  run: runWork<McpToolsCallData>(async ({ data, inputs, outputs, context }) => {
    check(data)
    const { text, image, isError } = await callTool(data.serverUrl!, data.selectedTool!, inputs)
    // Nobody waits for the image any more.
    context.signal.throwIfAborted()
    outputs.Text = text
    outputs.Image = await saveImage(image)
    if (isError) throw new Error(text || '未知错误')
  }),
  check: ({ properties }) => check(properties.data ?? {}),
}
