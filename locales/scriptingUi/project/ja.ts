/**
 * Explains an empty result in Japanese, keeping unfilled entries apart from absent signals.
 */
export default {
  noFillDetail: 'エントリー注文は出されましたが、取引は成立しませんでした。',
  noEntry: 'この期間にエントリーシグナルはありませんでした。',
}
