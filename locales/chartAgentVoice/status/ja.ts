/**
 * Japanese texts for the wait while speech becomes text, plus cancel.
 */
export default {
  processing: '音声を文字にしています…',
  cancelProcessing: 'キャンセル',
}
