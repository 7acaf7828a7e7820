/**
 * Korean labels for an arena question and for one not counted.
 */
export default {
  attemptNo: '아레나 문제 {no}',
  attemptVoid: '반영 안 됨',
}
