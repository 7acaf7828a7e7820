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

/** Digits and letters of an East Asian keyboard in their usual width: "１７００" is 1700. The marks of Chinese stay. */
export function withPlainWidth(text: string): string {
  return text.replaceAll(/[^，。？！：；（）]+/g, (part) => part.normalize('NFKC'))
}

/** With each run of blanks as one, or as one line break if it holds any. Many patterns try a run from each of its places. */
export function withSingleBlanks(text: string): string {
  return text.replaceAll(/\s{2,}/g, (run) => (run.includes('\n') ? '\n' : ' '))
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
