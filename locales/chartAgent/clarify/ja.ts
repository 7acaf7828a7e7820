/**
 * Japanese texts for settling an unclear instrument; `notFound` ends in a colon because candidates
 * follow.
 */
export default {
  aria: '銘柄を選択',
  ambiguous: '「{query}」の候補：',
  notFound: '「{query}」は見つかりませんでした。近い銘柄：',
  notFoundEmpty: '「{query}」は見つかりませんでした。',
  pickTitle: 'この銘柄について質問',
  question: '{name}（{symbol}）の推移はどうですか？',
}
