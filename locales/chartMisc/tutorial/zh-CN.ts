/**
 * Simplified Chinese tutorial video texts, with longer Aria strings naming each topic.
 */
export default {
  video: '视频教学',
  replayAria: '回放教学视频',
  stockPicker: '如何选股',
  stockPickerAria: '如何选股教学视频',
}
