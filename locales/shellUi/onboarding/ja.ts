/**
 * Japanese texts for the three questions. The A-share answer names China explicitly, and the
 * overseas answer means other stocks. The submit texts cover idle, saving and failed states.
 */
export default {
  title: '3つの質問',
  subtitle: '回答は任意で、この端末にのみ保存されます。',
  experience: {
    label: '取引の経験はどのくらいですか？',
    beginner: '1年未満',
    intermediate: '1〜5年',
    veteran: '5年以上',
  },
  market: {
    label: 'よく見る市場はどれですか？',
    aShares: '中国A株',
    overseas: 'その他の株式',
    futures: '先物・為替',
    crypto: '暗号資産',
  },
  referralSource: {
    label: 'Kestruneをどこで知りましたか？',
    friend: '知人の紹介',
    search: '検索',
    social: 'SNS',
    other: 'その他',
  },
  referralOtherPlaceholder: 'どこで知りましたか？',
  skip: 'スキップ',
  submit: '回答を保存',
  submitting: '保存中…',
  submitFailed: '回答を保存できませんでした',
}
