/**
 * Traditional Chinese labels for an arena question; `{no}` stands mid-phrase.
 */
export default {
  attemptNo: '擂台第 {no} 題',
  attemptVoid: '不計成績',
}
