const LEFT_OUT = /[\s'’]+/g

/**
 * The form in which a list compares what was typed with its own texts: usual width, small letters, no blanks and no
 * apostrophes. Input methods put apostrophes between the syllables of pinyin ("l'c'j'y") and write letters in full width.
 */
export function toSearchText(text: string): string {
  return withUsualLetters(text).replaceAll(LEFT_OUT, '')
}

/**
 * Whether a text holds what `toSearchText` has made of a search. What goes over a blank begins with a word, so that "rsi"
 * isn't found in "four simple averages".
 */
export function holdsSearchText(text: string, wanted: string): boolean {
  const own = withUsualLetters(text)
  if (own.includes(wanted)) return true
  if (!toSearchText(own).includes(wanted)) return false
  const letters = Array.from(wanted, (letter) => letter.replace(/[\\^$.*+?()[\]{}|/]/, String.raw`\$&`))
  return new RegExp(String.raw`(?<![a-z\d])${letters.join(String.raw`[\s'’]*`)}`, 'u').test(own)
}

function withUsualLetters(text: string): string {
  return text.normalize('NFKC').toLowerCase()
}
