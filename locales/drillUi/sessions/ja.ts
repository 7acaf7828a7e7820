/**
 * Japanese labels for an arena question and for one left out.
 */
export default {
  attemptNo: 'アリーナ 問題{no}',
  attemptVoid: '対象外',
}
