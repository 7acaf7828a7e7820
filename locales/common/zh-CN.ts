/**
 * Holds Simplified Chinese wording for general buttons, notices and color entry. colorPicker needs
 * no leading space, since Chinese joins words directly.
 */
export default {
  close: '关闭',
  cancel: '取消',
  confirm: '确认',
  loading: '加载中…',
  retry: '重试',
  informationalOnly: '内容仅供参考，不构成投资建议。',
  automaticColor: '跟随主题',
  customColor: '自定义颜色',
  colorPicker: '取色器',
  hexValue: '十六进制值',
  hexFormatError: '请输入如 #f23645 的颜色值',
  back: '返回',
}
