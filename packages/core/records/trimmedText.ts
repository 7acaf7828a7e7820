/** Returns the trimmed text, or the empty text for a value that is no string. */
export function trimmedText(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}

export function upperText(value: unknown): string {
  return trimmedText(value).toUpperCase()
}

export function lowerText(value: unknown): string {
  return trimmedText(value).toLowerCase()
}

/** The beginning of a text, at most so many Unicode code points long. */
export function cutText(text: string, length: number): string {
  return Array.from(text).slice(0, length).join('')
}

/** For a text that the system shows in a place of its own, such as a window's title. */
export function withoutControlCharacters(text: string): string {
  return Array.from(text)
    .filter((character) => character >= ' ' && character !== '\u007f')
    .join('')
}
