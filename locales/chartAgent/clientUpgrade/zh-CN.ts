/**
 * Simplified Chinese update texts; `body` promises that conversations and drafts are kept.
 */
export default {
  title: '请更新应用以继续使用 Agent',
  body: '当前版本已不能提问，对话和草稿都会保留。',
  recommended: 'Agent 有新版本可用。',
}
