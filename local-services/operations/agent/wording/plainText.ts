/** What somebody else has written, for a place in a sentence: its brackets could pass for a reference, its breaks for markup. */
export function plainText(text: string): string {
  return text.replaceAll(/[[\]\p{C}\s]+/gu, ' ').trim()
}
