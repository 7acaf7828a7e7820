/*
 * Traditional Chinese learning-center text, holding its own strings rather than converting the
 * Simplified ones, so wording changes must be made in both.
 */
import { candlestickDouble } from './candlestickDouble/zh-TW.ts'

export const learningCenter = {
  categories: { candlestick: { label: 'K 線', description: '一根、兩根、三根 K 線說明什麼' } },
  difficulty: { easy: '入門', medium: '進階', hard: '高階' },
  lessons: { ...candlestickDouble, 'start-1': { title: '第一次開啟澈嶼' } },
  ui: { firstVisit: '第一次使用澈嶼？', subtitle: '澈嶼 · 工作台使用指南' },
}
