/** The first character as a reader sees it: an emoji or a letter with its marks stays whole. */
export function firstGrapheme(text: string): string {
  const trimmed = text.trim()
  if (!Intl.Segmenter) return Array.from(trimmed)[0] ?? ''
  return new Intl.Segmenter().segment(trimmed).containing(0)?.segment ?? ''
}
