/**
 * Traditional Chinese texts for a player's page; `bioMore` and `bioLess` unfold and fold the text.
 */
export default {
  back: '返回',
  notFoundTitle: '該選手已不存在',
  notFoundHint: '帳號已註銷，或連結已失效。',
  edit: '編輯資料',
  selfNote: '這是別人看到的你。',
  bioMore: '展開',
  bioLess: '收起',
  bioDisclaimer: '內容由選手本人填寫，不構成建議。',
  rewardDays: '{count} 天獲獎',
}
