/**
 * Korean tutorial video texts; the Aria strings add the topic to plain 영상.
 */
export default {
  video: '영상',
  replayAria: '리플레이 교육 영상',
  stockPicker: '종목 고르는 법',
  stockPickerAria: '종목 고르기 교육 영상',
}
