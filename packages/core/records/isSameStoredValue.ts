/** Compares by JSON text, so the order of fields matters. A value that has no JSON text equals only itself. */
export function isSameStoredValue(a: unknown, b: unknown): boolean {
  if (a === b) return true
  try {
    return JSON.stringify(a) === JSON.stringify(b)
  } catch {
    return false
  }
}
