export const learningCenter = {
  lessons: { 'start-1': { title: 'Opening Kestrune for the first time' } },
  ui: { firstVisit: 'New to Kestrune?', subtitle: 'Kestrune · Workbench guide' },
}
