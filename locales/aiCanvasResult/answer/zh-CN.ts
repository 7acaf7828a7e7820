/**
 * Simplified Chinese answer labels; text from the user's prompt carries a disclaimer, and unjudged
 * stocks go on unchanged.
 */
export default {
  byPlatform: '官方',
  byMember: '你的提示词',
  memberLead: '按你的提示词由 AI 生成 · 不构成投资建议',
  covers: '回答：{names}',
  coversSep: '、',
  byFilter: '筛票',
  picksLead: '从 {from} 只里挑出 {n} 只，交给下一块：',
  noReason: '没能判断，照原样往下',
  unjudged: '有 {n} 只没能判断，照原样往下',
}
