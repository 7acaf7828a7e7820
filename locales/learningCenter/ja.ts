export const learningCenter = {
  lessons: { 'start-1': { title: 'はじめてのKestrune' } },
  ui: { firstVisit: 'Kestruneは初めてですか？', subtitle: 'Kestrune · ワークベンチの使い方' },
}
