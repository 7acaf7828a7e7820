/**
 * Japanese texts for a player's page; `rewardDays` has one wording for one day or many.
 */
export default {
  back: '戻る',
  notFoundTitle: 'このプレイヤーは見つかりません',
  notFoundHint: 'アカウントが削除されたか、リンクが古くなっています。',
  edit: 'プロフィールを編集',
  selfNote: '他の人にはこのように見えます。',
  bioMore: 'もっと見る',
  bioLess: '閉じる',
  bioDisclaimer: '本人が書いたもので、助言ではありません。',
  rewardDays: '入賞{count}日',
}
