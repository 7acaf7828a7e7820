/**
 * Files each word under its first character, so that `at` makes one lookup for each distinct
 * length known there, while `beginningWith` hands out the whole group.
 */
interface Entry<Meaning> {
  word: string
  meanings: Meaning[]
}

/** Finds the words that begin at a place of a text. The longest word bounds the work, however many there are. */
export class WordIndex<Meaning> {
  private readonly entries = new Map<string, Entry<Meaning>>()
  /** By their first characters. */
  private readonly lengths = new Map<string, number[]>()
  private readonly beginning = new Map<string, Entry<Meaning>[]>()

  add(word: string, meaning: Meaning): void {
    const known = this.entries.get(word)
    if (known) {
      // Both maps hold this same entry, so the new meaning shows in either, behind the earlier
      // ones.
      known.meanings.push(meaning)
      return
    }
    const entry = { word, meanings: [meaning] }
    this.entries.set(word, entry)
    const others = this.beginning.get(word[0]!)
    if (others) others.push(entry)
    else this.beginning.set(word[0]!, [entry])
    const lengths = this.lengths.get(word[0]!) ?? []
    // A length listed twice would make `at` yield its word twice.
    if (!lengths.includes(word.length)) this.lengths.set(word[0]!, [...lengths, word.length])
  }

  *at(text: string, start: number): Generator<{ word: string; meanings: readonly Meaning[] }> {
    // Lengths come in the order they were added, not longest first.
    for (const length of this.lengths.get(text[start]!) ?? []) {
      const word = text.slice(start, start + length)
      // At the end of a text the slice falls short: with lengths 2 and 4, a final "ma" would be
      // found twice.
      const entry = word.length === length ? this.entries.get(word) : undefined
      if (entry) yield entry
    }
  }

  beginningWith(letter: string): readonly { word: string; meanings: readonly Meaning[] }[] {
    return this.beginning.get(letter) ?? []
  }
}
