/**
 * Japanese preset question, and date texts for forming and closed bars.
 */
export default {
  presetQuestion: 'このチャートの構造を分析',
  asOfForming: '{date}、未確定',
  asOfClose: '{date}終値',
}
