/*
 * Simplified Chinese learning-center text; the product name is localized here, so renaming it
 * means editing title, prompt and subtitle.
 */
import { candlestickDouble } from './candlestickDouble/zh-CN.ts'

export const learningCenter = {
  categories: { candlestick: { label: 'K 线', description: '一根、两根、三根 K 线说明什么' } },
  difficulty: { easy: '入门', medium: '进阶', hard: '高阶' },
  lessons: { ...candlestickDouble, 'start-1': { title: '第一次打开澈屿' } },
  ui: { firstVisit: '第一次使用澈屿？', subtitle: '澈屿 · 工作台使用指南' },
}
