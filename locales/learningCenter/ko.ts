/*
 * Korean learning-center labels and lessons, keyed by the same ids as the Japanese table.
 */
import { candlestickDouble } from './candlestickDouble/ko.ts'

/**
 * `start-1` follows the spread, so it wins over an equal key there.
 */
export const learningCenter = {
  categories: { candlestick: { label: '캔들', description: '봉 하나, 둘, 셋이 말하는 것' } },
  difficulty: { easy: '쉬움', medium: '보통', hard: '어려움' },
  lessons: { ...candlestickDouble, 'start-1': { title: 'Kestrune 처음 열기' } },
  ui: { firstVisit: 'Kestrune 사용이 처음이신가요?', subtitle: 'Kestrune · 워크벤치 사용 안내' },
}
