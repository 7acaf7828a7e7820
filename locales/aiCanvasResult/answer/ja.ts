/**
 * Japanese answer labels; {from} comes before {n} in picksLead, and stocks that could not be
 * judged are still passed on.
 */
export default {
  byPlatform: '公式',
  byMember: '自分のプロンプト',
  memberLead: 'プロンプトをもとにAIが生成 · 投資助言ではありません',
  covers: '回答：{names}',
  coversSep: '、',
  byFilter: '絞り込み',
  picksLead: '{from}銘柄から{n}銘柄を選び、次のブロックに渡しました：',
  noReason: '判断できず、そのまま渡しました',
  unjudged: '判断できなかった{n}銘柄は、そのまま渡しました。',
}
