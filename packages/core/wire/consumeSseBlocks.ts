export interface SseFrame {
  /** "message" when the block named none, "retry" for a retry field. */
  event: string
  data: string
}

const [EVENT, DATA, RETRY] = ['event:', 'data:', 'retry:']
const SPACE = 32

/**
 * Splits the complete frames off the front of a stream's text. The caller puts `rest` before the next chunk.
 * Every live price passes through here, so it walks the text by index and slices only the fields' values.
 */
export function consumeSseBlocks(received: string): { frames: SseFrame[]; rest: string } {
  const text = received.includes('\r') ? received.replaceAll('\r\n', '\n') : received
  const frames: SseFrame[] = []
  let start = 0
  for (let end = text.indexOf('\n\n'); end >= 0; end = text.indexOf('\n\n', start)) {
    addFramesOfBlock(frames, text, start, end)
    start = end + 2
  }
  return { frames, rest: text.slice(start) }
}

function addFramesOfBlock(frames: SseFrame[], text: string, start: number, end: number): void {
  let event = ''
  let retryMs = 0
  let data: string | undefined
  for (let line = start; line < end;) {
    const lineEnd = text.indexOf('\n', line)
    if (text.startsWith(DATA, line)) {
      const valueStart = line + DATA.length
      // The space after the colon is not part of the value, and may be missing.
      const value = text.slice(text.charCodeAt(valueStart) === SPACE ? valueStart + 1 : valueStart, lineEnd)
      data = data === undefined ? value : `${data}\n${value}`
    } else if (text.startsWith(EVENT, line)) event = text.slice(line + EVENT.length, lineEnd).trim()
    else if (text.startsWith(RETRY, line)) retryMs = readDelayMs(text.slice(line + RETRY.length, lineEnd)) ?? retryMs
    line = lineEnd + 1
  }
  if (retryMs) frames.push({ event: 'retry', data: String(retryMs) })
  if (event || data !== undefined) frames.push({ event: event || 'message', data: data ?? '' })
}

function readDelayMs(text: string): number | undefined {
  const delayMs = Number.parseInt(text, 10)
  return Number.isSafeInteger(delayMs) && delayMs > 0 ? delayMs : undefined
}
