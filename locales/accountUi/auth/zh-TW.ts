/**
 * Traditional Chinese texts for linking WeChat and a phone number, with `{seconds}` as the
 * placeholder for the wait.
 */
export default {
  link: {
    failed: '微信綁定失敗，請重試',
  },
  bindPhone: {
    title: '綁定手機號碼',
    description: '綁定後可用此手機號碼登入。驗證碼顯示在執行服務的終端機上。',
    close: '關閉',
    phoneLabel: '手機號碼',
    codeLabel: '驗證碼',
    invalidPhone: '請輸入中國大陸手機號碼，或含國碼的號碼',
    failed: '綁定失敗',
    resendIn: '{seconds} 秒後重送',
    sendCode: '傳送驗證碼',
    submit: '綁定',
    phoneTaken: '此手機號碼已綁定其他帳號',
  },
}
