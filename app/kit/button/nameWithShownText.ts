/** Somebody who steers by voice says the words on a control, so its accessible name must contain them. */
export function nameWithShownText(name: string, shownText: string): string {
  const words = (text: string) =>
    ` ${text
      .toLowerCase()
      .replace(/[^\p{L}\p{N}]+/gu, ' ')
      .trim()} `
  return shownText === '' || words(name).includes(words(shownText)) ? name : `${name}, ${shownText}`
}
