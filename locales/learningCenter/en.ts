import { candlestickDouble } from './candlestickDouble/en.ts'

export const learningCenter = {
  categories: { candlestick: { label: 'Candles', description: 'What one, two and three candles say' } },
  difficulty: { easy: 'Easy', medium: 'Medium', hard: 'Hard' },
  lessons: { ...candlestickDouble, 'start-1': { title: 'Opening Kestrune for the first time' } },
  ui: { firstVisit: 'New to Kestrune?', subtitle: 'Kestrune · Workbench guide' },
}
