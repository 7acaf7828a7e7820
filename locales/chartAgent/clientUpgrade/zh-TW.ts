export default {
  title: '請更新應用程式以繼續使用 Agent',
}
