const LEFT_OUT = /[\s'’]+/g

/**
 * The form in which a list compares what was typed with its own texts: usual width, small letters, no blanks and no
 * apostrophes. Input methods put apostrophes between the syllables of pinyin ("l'c'j'y") and write letters in full width.
 */
export function toSearchText(text: string): string {
  return text.normalize('NFKC').toLowerCase().replaceAll(LEFT_OUT, '')
}
