/**
 * Traditional Chinese update texts; `body` promises that conversations and drafts are kept.
 */
export default {
  title: '請更新應用程式以繼續使用 Agent',
  body: '目前版本已不能提問，對話和草稿都會保留。',
  recommended: 'Agent 有新版本可用。',
}
