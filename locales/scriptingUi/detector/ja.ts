/**
 * Japanese notice that Pine is the sole script language.
 */
export default {
  pineOnly: 'スクリプト言語はPineのみです。',
}
