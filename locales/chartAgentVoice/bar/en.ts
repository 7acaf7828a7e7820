/**
 * English recording bar texts: cancel discards the audio, finish turns it into text.
 */
export default {
  label: 'Recording',
  cancel: 'Discard the recording',
  finish: 'Write it down',
}
