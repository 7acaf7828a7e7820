const MESSAGE_KEY = /^[a-z]\w*(\.\w+)+$/i

/** A failure's own text, unless it is empty or a message key that nobody has translated. */
export function relayErrorText(error: unknown, fallback: string): string {
  const text = (error instanceof Error ? error.message : typeof error === 'string' ? error : '').trim()
  return text && !MESSAGE_KEY.test(text) ? text : fallback
}
