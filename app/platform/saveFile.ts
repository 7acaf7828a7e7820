/** The browser reads the file some time after the click, and tells nobody when. */
const ADDRESS_LIFETIME_MS = 60_000

/** Hands a generated file to the browser's downloads. */
export function saveFile(content: Blob, fileName: string): void {
  const href = URL.createObjectURL(content)
  Object.assign(document.createElement('a'), { href, download: fileName }).click()
  setTimeout(() => URL.revokeObjectURL(href), ADDRESS_LIFETIME_MS)
}
