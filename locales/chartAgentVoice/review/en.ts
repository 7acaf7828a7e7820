/**
 * English labels for spoken text, pairing each state, tidied or verbatim, with its switch.
 */
export default {
  polished: 'Spoken, tidied',
  raw: 'Spoken, word for word',
  usePolished: 'Use tidied text',
  useRaw: 'Use exact words',
  rerecord: 'Record again',
  dismiss: 'Close this line',
}
