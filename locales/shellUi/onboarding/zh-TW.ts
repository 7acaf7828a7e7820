/**
 * Traditional Chinese texts for the three questions. The other answer under referralSource pairs
 * with referralOtherPlaceholder, which asks for the exact place.
 */
export default {
  title: '三個小問題',
  subtitle: '每題都可不答。回答只儲存在本機。',
  experience: {
    label: '你交易多久了？',
    beginner: '不到 1 年',
    intermediate: '1 至 5 年',
    veteran: '5 年以上',
  },
  market: {
    label: '你最關注哪個市場？',
    aShares: 'A股',
    overseas: '其他股市',
    futures: '期貨與外匯',
    crypto: '加密貨幣',
  },
  referralSource: {
    label: '你從哪裡得知 Kestrune？',
    friend: '朋友推薦',
    search: '搜尋',
    social: '社群媒體',
    other: '其他',
  },
  referralOtherPlaceholder: '具體是哪裡？',
  skip: '略過',
  submit: '送出',
  submitting: '送出中…',
  submitFailed: '回答未能儲存',
}
