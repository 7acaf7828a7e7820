/**
 * Japanese invite label, with the message for a page that fails to open.
 */
export default {
  openFailed: 'ページを開けませんでした',
  entry: '招待',
}
