/** Finds the words that begin at a place of a text. The longest word bounds the work, however many there are. */
export class WordIndex<Meaning> {
  private readonly meanings = new Map<string, Meaning[]>()
  private readonly lengths = new Map<string, number[]>()

  add(word: string, meaning: Meaning): void {
    const known = this.meanings.get(word)
    if (known) {
      known.push(meaning)
      return
    }
    this.meanings.set(word, [meaning])
    const lengths = this.lengths.get(word[0]!) ?? []
    if (!lengths.includes(word.length)) this.lengths.set(word[0]!, [...lengths, word.length])
  }

  *at(text: string, start: number): Generator<{ word: string; meanings: readonly Meaning[] }> {
    for (const length of this.lengths.get(text[start]!) ?? []) {
      const word = text.slice(start, start + length)
      const meanings = word.length === length ? this.meanings.get(word) : undefined
      if (meanings) yield { word, meanings }
    }
  }

  *beginningWith(letter: string): Generator<{ word: string; meanings: readonly Meaning[] }> {
    for (const [word, meanings] of this.meanings) if (word.startsWith(letter)) yield { word, meanings }
  }
}
