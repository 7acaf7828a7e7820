/*
 * Japanese learning-center text, with the lesson entries from candlestickDouble spread into the
 * same `lessons` object as the introductory one.
 */
import { candlestickDouble } from './candlestickDouble/ja.ts'

export const learningCenter = {
  categories: { candlestick: { label: 'ローソク足', description: '一本・二本・三本の足が語ること' } },
  difficulty: { easy: '初級', medium: '中級', hard: '上級' },
  lessons: { ...candlestickDouble, 'start-1': { title: 'はじめてのKestrune' } },
  ui: { firstVisit: 'Kestruneは初めてですか？', subtitle: 'Kestrune · ワークベンチの使い方' },
}
