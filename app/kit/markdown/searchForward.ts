/**
 * Finds the next match at or after positions that only grow. It remembers a match that still lies ahead, so that many
 * searches in one text cost a single pass together; a text of nothing but brackets would otherwise take minutes. Where
 * there is no match, the answer is the text's length.
 */
export function searchForward(text: string, pattern: RegExp): (from: number) => number {
  const search = new RegExp(pattern, 'g')
  let found = -1
  return (from) => {
    if (found < from) {
      search.lastIndex = from
      found = search.exec(text)?.index ?? text.length
    }
    return found
  }
}
