export const learningCenter = {
  lessons: { 'start-1': { title: 'Kestrune 처음 열기' } },
  ui: { firstVisit: 'Kestrune 사용이 처음이신가요?', subtitle: 'Kestrune · 워크벤치 사용 안내' },
}
