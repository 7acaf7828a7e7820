export interface SseFrame {
  /** "message" when the block named none, "retry" for a retry field. */
  event: string
  data: string
}

const FIELD = /^(event|data|retry): (.*)$/s

/** Splits the complete frames off the front of a stream's text. The caller puts `rest` before the next chunk. */
export function consumeSseBlocks(text: string): { frames: SseFrame[]; rest: string } {
  const blocks = text.replaceAll('\r\n', '\n').split('\n\n')
  const rest = blocks.pop()!
  return { frames: blocks.flatMap(framesOf), rest }
}

function framesOf(block: string): SseFrame[] {
  let [event, retryMs] = ['', 0]
  const data: string[] = []
  for (const line of block.split('\n')) {
    const [, field, value = ''] = FIELD.exec(line) ?? []
    if (field === 'event') event = value.trim()
    else if (field === 'data') data.push(value)
    else if (field === 'retry') retryMs = readDelayMs(value) ?? retryMs
  }
  const frames = retryMs ? [{ event: 'retry', data: String(retryMs) }] : []
  if (event || data.length > 0) frames.push({ event: event || 'message', data: data.join('\n') })
  return frames
}

function readDelayMs(text: string): number | undefined {
  const delayMs = Number.parseInt(text, 10)
  return Number.isSafeInteger(delayMs) && delayMs > 0 ? delayMs : undefined
}
