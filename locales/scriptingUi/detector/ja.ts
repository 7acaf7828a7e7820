export default {
  pineOnly: 'スクリプト言語は Pine のみです。',
}
