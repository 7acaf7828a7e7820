/**
 * Simplified Chinese texts for the three questions. The title counts them, so it has to change if
 * a question block is added or removed.
 */
export default {
  title: '三个小问题',
  subtitle: '每题都可不答。回答只保存在本机。',
  experience: {
    label: '你交易多久了？',
    beginner: '不到 1 年',
    intermediate: '1 至 5 年',
    veteran: '5 年以上',
  },
  market: {
    label: '你最关注哪个市场？',
    aShares: 'A股',
    overseas: '其他股市',
    futures: '期货与外汇',
    crypto: '加密货币',
  },
  referralSource: {
    label: '你从哪里得知 Kestrune？',
    friend: '朋友推荐',
    search: '搜索',
    social: '社交媒体',
    other: '其他',
  },
  referralOtherPlaceholder: '具体是哪里？',
  skip: '跳过',
  submit: '提交',
  submitting: '提交中…',
  submitFailed: '回答未能保存',
}
