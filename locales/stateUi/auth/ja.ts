/**
 * Holds the Japanese messages for password checks, sign-in state and sign-in links. The limits of
 * 8 and 128 characters are fixed in the text and must follow the enforced range. Letters and
 * digits are described as 半角, half-width, because Japanese input can also produce full-width
 * forms.
 */
export default {
  passwordMinLength: 'パスワードは8文字以上にしてください',
  passwordMaxLength: 'パスワードは128文字以内にしてください',
  passwordWhitespace: 'パスワードに空白は使えません',
  passwordNeedsLetter: 'パスワードに半角英字を含めてください',
  passwordNeedsDigit: 'パスワードに半角数字を含めてください',
  loginRequired: '先にログインしてください',
  nicknameRequired: 'ニックネームを入力してください',
  superseded: 'ログイン状態が変わったため、操作を取り消しました',
  actionFailed: '操作を完了できませんでした。再試行してください。',
  acknowledged: '閉じる',
  sessionExpiredTitle: 'ログインの有効期限切れ',
  sessionExpiredMessage: 'ログアウトしました。もう一度ログインすると、ワークスペースに戻れます。',
  tokenPersistWarningTitle: '安全な保存領域を利用できません',
  tokenPersistStoreSetDetail:
    'ログイン情報をこの端末に保存できませんでした。再起動後にログインが必要になる場合があります。',
  tokenPersistDeleteDetail:
    'この端末のログイン情報を読み取り、または削除できませんでした。アプリを再起動してログイン状態を確認してください。',
  handoff: {
    title: 'このリンクでログインしますか？',
    message:
      'リンクを作成したアカウントにログインします。この端末のワークスペースが、そのアカウントに同期される場合があります。',
    detail: '自分のリンクである場合のみ続けてください。',
    confirm: 'ログイン',
    expired: 'ログインリンクは期限切れか、すでに使用されています',
  },
}
