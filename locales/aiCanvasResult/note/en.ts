/**
 * Supplies the English consent label for model use, as `aiCanvasResult.note.consent`.
 */
export default {
  consent: 'Allow the model',
}
