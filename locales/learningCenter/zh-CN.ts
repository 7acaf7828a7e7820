export const learningCenter = {
  lessons: { 'start-1': { title: '第一次打开澈屿' } },
  ui: { firstVisit: '第一次使用澈屿？', subtitle: '澈屿 · 工作台使用指南' },
}
