/**
 * Japanese tutorial video texts; the Aria strings add the topic to plain 動画.
 */
export default {
  video: '動画',
  replayAria: 'リプレイの解説動画',
  stockPicker: '銘柄の選び方',
  stockPickerAria: '銘柄選びの解説動画',
}
