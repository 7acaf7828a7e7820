/** Outside data that should be text: anything else counts as the empty text. */
export function trimmedText(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}

export function upperText(value: unknown): string {
  return trimmedText(value).toUpperCase()
}

export function lowerText(value: unknown): string {
  return trimmedText(value).toLowerCase()
}
