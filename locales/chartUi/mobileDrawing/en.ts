/**
 * English text editing labels; the hint says the chart changes after saving.
 */
export default {
  editText: 'Edit text',
  textHint: 'The text shows on the chart once you save it.',
}
