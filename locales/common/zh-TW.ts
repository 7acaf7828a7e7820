/**
 * Holds Traditional Chinese wording for general buttons, notices and color entry. colorPicker has
 * no leading space, as Chinese joins words directly.
 */
export default {
  close: '關閉',
  cancel: '取消',
  confirm: '確認',
  loading: '載入中…',
  retry: '重試',
  informationalOnly: '內容僅供參考，不構成投資建議。',
  automaticColor: '跟隨主題',
  customColor: '自訂顏色',
  colorPicker: '選色器',
  hexValue: '十六進位值',
  hexFormatError: '請輸入如 #f23645 的色碼',
  back: '返回',
}
