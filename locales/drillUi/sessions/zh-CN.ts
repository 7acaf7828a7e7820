/**
 * Simplified Chinese labels for an arena question; `{no}` stands mid-phrase.
 */
export default {
  attemptNo: '擂台第 {no} 题',
  attemptVoid: '不计成绩',
}
