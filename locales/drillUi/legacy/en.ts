/**
 * English texts for rounds kept on this device, at most `{max}`.
 */
export default {
  title: 'On this device',
  running: 'Question under way',
  count: '{n}',
  note: 'Rounds that only this device has. It keeps the newest {max}.',
}
