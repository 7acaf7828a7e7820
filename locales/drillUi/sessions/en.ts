/**
 * English labels for an arena question and for one that does not count.
 */
export default {
  attemptNo: 'Arena, question {no}',
  attemptVoid: 'Does not count',
}
