export const learningCenter = {
  lessons: { 'start-1': { title: '第一次開啟澈嶼' } },
  ui: { firstVisit: '第一次使用澈嶼？', subtitle: '澈嶼 · 工作台使用指南' },
}
