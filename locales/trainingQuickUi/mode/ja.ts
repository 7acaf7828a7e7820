/**
 * Labels the quick and planned trade styles of training in Japanese.
 */
export default {
  aria: '取引方法',
  quick: 'クイック',
  plan: 'プラン',
  quickHint: 'この足の終値で約定',
  planHint: '先にエントリー、損切り、利確を決めます',
  lockedHint: '取引が終わるまで変えられません',
}
