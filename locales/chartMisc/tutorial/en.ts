/**
 * English tutorial video texts; the Aria strings name the topic that "Video" alone omits.
 */
export default {
  video: 'Video',
  replayAria: 'Video on the replay',
  stockPicker: 'How to choose a stock',
  stockPickerAria: 'Video on choosing a stock',
}
