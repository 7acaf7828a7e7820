/**
 * Japanese texts for linking WeChat and a phone number. `{seconds}` must keep its name, though it
 * opens the sentence here.
 */
export default {
  link: {
    failed: 'WeChatを連携できませんでした。再試行してください。',
  },
  bindPhone: {
    title: '電話番号を登録',
    description: '登録した番号でログインできます。認証コードはサービスを実行中のターミナルに表示されます。',
    close: '閉じる',
    phoneLabel: '電話番号',
    codeLabel: '認証コード',
    invalidPhone: '中国本土の携帯番号か、国番号付きの番号を入力してください',
    failed: '登録できませんでした',
    resendIn: '{seconds}秒後に再送',
    sendCode: 'コードを送信',
    submit: '登録',
    phoneTaken: 'この番号は別のアカウントに登録されています',
  },
}
