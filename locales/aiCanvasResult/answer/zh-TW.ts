/**
 * Traditional Chinese answer labels; text from the user's prompt carries a disclaimer, and
 * unjudged stocks go on unchanged.
 */
export default {
  byPlatform: '官方',
  byMember: '你的提示詞',
  memberLead: '按你的提示詞由 AI 產生 · 不構成投資建議',
  covers: '回答：{names}',
  coversSep: '、',
  byFilter: '篩選股票',
  picksLead: '從 {from} 檔裡挑出 {n} 檔，交給下一塊：',
  noReason: '沒能判斷，照原樣往下',
  unjudged: '有 {n} 檔沒能判斷，照原樣往下',
}
