// Of several things that take one another's place, such as the types of a chart: which are wanted, and which are to go.

/** What stands right before something that is to go, and right behind it. */
const GOES = {
  before:
    /(?:\b(?:instead of|not|no more|off|enough|without|get rid of|leave|exit)(?: the| them)?|不要|[别別][用看]?|关掉|退出|去掉|不[看用]|取消|从)\s*$/i,
  behind:
    /^\s*图?\s*(?:(?:[换換]成|[换換]回|改成|改[为為]|变成)(?!用|\s*\d)|看[着著](?:累|费|花)|太|off\b|to (?:an? |the )?\w+\W*$|不要了|不看了|말고|끄고|じゃなくて|をやめて|やめて|から)/i,
}

interface Row<Choice> {
  choice: Choice
  /** Finds them all. */
  words: RegExp
}

/** Both in the order of the text. Of words that share characters, the longest counts. */
export function choicesIn<Choice>(
  text: string,
  rows: readonly Row<Choice>[],
): { wanted: Choice[]; unwanted: Choice[] } {
  const found = rows.flatMap(({ choice, words }) => {
    return [...text.matchAll(words)].map(({ index, 0: word }) => ({ choice, index, end: index + word.length }))
  })
  const isWithin = (one: (typeof found)[number], other: (typeof found)[number]) => {
    const isShorter = one.end - one.index < other.end - other.index
    return isShorter && one.index < other.end && one.end > other.index
  }
  const named = found
    .filter((one) => !found.some((other) => isWithin(one, other)))
    .toSorted((one, other) => one.index - other.index)
  const goes = ({ index, end }: (typeof found)[number]) => {
    return GOES.before.test(text.slice(0, index)) || GOES.behind.test(text.slice(end))
  }
  const choicesOf = (some: typeof found) => [...new Set(some.map(({ choice }) => choice))]
  return { wanted: choicesOf(named.filter((one) => !goes(one))), unwanted: choicesOf(named.filter(goes)) }
}
