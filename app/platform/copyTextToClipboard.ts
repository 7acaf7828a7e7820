/** Resolves to whether the text is in the clipboard. Pages that are served without TLS have only the old way. */
export async function copyTextToClipboard(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch {
    return copyFromField(text)
  }
}

function copyFromField(text: string): boolean {
  const field = document.createElement('textarea')
  field.value = text
  field.readOnly = true
  Object.assign(field.style, { position: 'fixed', top: '0', opacity: '0' })
  document.body.append(field)
  try {
    field.select()
    // oxlint-disable-next-line typescript/no-deprecated -- the only way without a secure address
    return document.execCommand('copy')
  } catch {
    return false
  } finally {
    field.remove()
  }
}
