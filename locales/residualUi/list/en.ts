/**
 * Punctuation patterns for joining English text; the separator carries its own trailing space.
 */
export default {
  separator: ', ',
  sentences: '{first} {second}',
  labelled: '{label}: {text}',
  noted: '{text} ({note})',
}
