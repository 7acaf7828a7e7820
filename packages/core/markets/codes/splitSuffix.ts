/** Cuts a code at its last dot. Without a dot the suffix is empty. */
export function splitSuffix(code: string): { stem: string; suffix: string } {
  const dot = code.lastIndexOf('.')
  return dot < 0 ? { stem: code, suffix: '' } : { stem: code.slice(0, dot), suffix: code.slice(dot + 1) }
}

export function beforeFirstDot(code: string): string {
  const dot = code.indexOf('.')
  return dot < 0 ? code : code.slice(0, dot)
}
