/**
 * Japanese notices on a prepared question; `afterAnswer` says it will enter the input field.
 */
export default {
  afterAnswer: '回答が終わると、この質問が入力欄に入ります',
  appended: '入力中の文章の後に追加しました',
  attachments: '前に追加した画像が残っています',
  duringReplay: 'リプレイ中は利用できません',
  draftKept: '入力中の文章があるため、この質問は送信しませんでした',
}
