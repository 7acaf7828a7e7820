/**
 * Traditional Chinese tutorial video texts, with longer Aria strings naming each topic.
 */
export default {
  video: '影片教學',
  replayAria: '回放教學影片',
  stockPicker: '如何選股',
  stockPickerAria: '如何選股教學影片',
}
