/**
 * Korean joins with a half-width comma, so the separator carries its trailing space.
 */
export default {
  separator: ', ',
  labelled: '{label}: {text}',
  noted: '{text} ({note})',
}
