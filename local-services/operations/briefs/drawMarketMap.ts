import type { QuotedShare } from '#local-services/data/overview/readStockMarket.ts'
import { boardStandings, marketCapOf } from '#local-services/market/days/boardStandings.ts'
import { changeText, nameIn } from '#local-services/operations/agent/wording/figures.ts'
import type { Language, Texts } from '#local-services/operations/api/languages.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import type { BriefSession } from '#packages/core/wire/dailyBriefs.ts'
import type { Brief } from './briefs.ts'
import { layOutTreemap, type Area } from './layOutTreemap.ts'

// A phone shows the picture at a third of its size, so what must be read there needs 28 units.
const SIZE = 1000
/** All lengths are written as whole numbers of this part of a unit, since fractions take most of the drawing's time. */
const PRECISION = 10
const MARGIN = 16
const HEADER_HEIGHT = 84
const FOOTER_HEIGHT = 54
const BOARD_GAP = 3
// Names have whole sizes: with fewer fonts, a browser lays out a Chinese picture in two thirds of the time.
const BOARD_LABEL = { size: 17, height: 22, minWidth: 60, minHeight: 70 }
const NAME_SIZE = { min: 6, max: 40 }
const LEGEND = { width: 74, height: 22, size: 17 }

export const MAP_TITLE: Texts = {
  'zh-CN': 'A股市场地图',
  'zh-TW': 'A股市場地圖',
  en: 'A-share market map',
  ja: '中国A株マーケットマップ',
  ko: '중국 A주 시장 지도',
}

export const BRIEF_SESSION_NAMES: Record<BriefSession, Texts> = {
  noon: { 'zh-CN': '午间', 'zh-TW': '午間', en: 'noon', ja: '前引け', ko: '오전장' },
  close: { 'zh-CN': '收盘', 'zh-TW': '收盤', en: 'close', ja: '大引け', ko: '마감' },
}

const SIMULATED: Texts = {
  'zh-CN': '模拟行情',
  'zh-TW': '模擬行情',
  en: 'Simulated',
  ja: 'シミュレーション',
  ko: '시뮬레이션',
}

const AREA_MEANS: Texts = {
  'zh-CN': '面积为总市值',
  'zh-TW': '面積為總市值',
  en: 'Size: market value',
  ja: '面積：時価総額',
  ko: '면적: 시가총액',
}

/** From the lowest change in percent, which is the middle of its step. Rising is red, as everywhere on the mainland. */
const STEPS = [
  { change: -5, fill: '#0f7a45', ink: '#fff' },
  { change: -3, fill: '#3f9f6c', ink: '#fff' },
  { change: -1, fill: '#b5dcc5', ink: '#1d2129' },
  { change: 0, fill: '#e6e8ec', ink: '#1d2129' },
  { change: 1, fill: '#f5c4c2', ink: '#1d2129' },
  { change: 3, fill: '#de5f5b', ink: '#fff' },
  { change: 5, fill: '#b9242c', ink: '#fff' },
]

/** Draws each industry as a block and each share as a field in it, as large as its market value. */
export function drawMarketMap({ day, session }: Brief, shares: readonly QuotedShare[], language: Language): string {
  const map = { x: MARGIN, y: HEADER_HEIGHT, width: SIZE - 2 * MARGIN, height: SIZE - HEADER_HEIGHT - FOOTER_HEIGHT }
  const boards = boardStandings(shares, 'CN', 'industry').toSorted((a, b) => b.marketCap - a.marketCap)
  const blocks = layOutTreemap(boards, ({ marketCap }) => marketCap, map).map(({ item, area }) =>
    drawBoard(nameIn(item.board, language), item.members, area, language),
  )
  const title = MAP_TITLE[language]
  const when = `${dateKeyOfDay(day)} ${BRIEF_SESSION_NAMES[session][language]}`
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${whole(SIZE)} ${whole(SIZE)}" width="${SIZE}" height="${SIZE}"`,
    ` font-family="system-ui, 'PingFang SC', 'Microsoft YaHei', 'Noto Sans CJK SC', sans-serif" fill="#1d2129">`,
    `<title>${title}, ${when}</title>`,
    drawField({ x: 0, y: 0, width: SIZE, height: SIZE }, '#fff'),
    drawText(title, { x: MARGIN, y: 54, size: 36, attributes: 'font-weight="600"' }),
    drawText(when, { x: SIZE - MARGIN, y: 36, size: 24, attributes: 'text-anchor="end"' }),
    drawText(SIMULATED[language], {
      x: SIZE - MARGIN,
      y: 66,
      size: 24,
      attributes: 'text-anchor="end" fill="#5b6472"',
    }),
    ...blocks,
    drawLegend(language),
    '</svg>',
  ].join('')
}

function drawBoard(name: string, members: readonly QuotedShare[], block: Area, language: Language): string {
  const inner = { x: block.x, y: block.y, width: block.width - BOARD_GAP, height: block.height - BOARD_GAP }
  const hasLabel = inner.width >= BOARD_LABEL.minWidth && inner.height >= BOARD_LABEL.minHeight
  const labelHeight = hasLabel ? BOARD_LABEL.height : 0
  const shares = members.map((share) => ({ share, marketCap: marketCapOf(share) }))
  const fields = layOutTreemap(
    shares.sort((a, b) => b.marketCap - a.marketCap),
    ({ marketCap }) => marketCap,
    { ...inner, y: inner.y + labelHeight, height: inner.height - labelHeight },
  )
  const size = Math.floor(Math.min(BOARD_LABEL.size, inner.width / widthOf(name)))
  const label = hasLabel ? drawText(name, { x: inner.x + 1, y: inner.y + BOARD_LABEL.size - 1, size }) : ''
  return fields.reduce((drawn, { item, area }) => drawn + drawShare(item.share, area, language), label)
}

/** A name that would be too small to read even in the enlarged picture is left out. */
function drawShare(share: QuotedShare, area: Area, language: Language): string {
  const { x, y, width, height } = area
  const { fill, ink } = stepOf(share.changePct)
  const field = drawField(area, fill)
  const name = shortNameOf(share, language)
  const change = changeText(share.changePct)
  const widest = Math.max(widthOf(name), 0.8 * widthOf(change))
  const size = Math.floor(Math.min(NAME_SIZE.max, (0.92 * width) / widest, height / 2.4))
  if (size < NAME_SIZE.min) return field
  const middle = { x: x + width / 2, attributes: `text-anchor="middle" fill="${ink}"` }
  return (
    field +
    drawText(name, { ...middle, y: y + height / 2 - 0.1 * size, size }) +
    drawText(change, { ...middle, y: y + height / 2 + 0.95 * size, size: Math.round(0.8 * size) })
  )
}

/** The block already names the industry, which is the last word of an English name. */
function shortNameOf({ share }: QuotedShare, language: Language): string {
  const name = nameIn(share, language)
  return language.startsWith('zh') ? name : /^(?:\*?ST )?\S+/.exec(name)![0]
}

function drawLegend(language: Language): string {
  const y = SIZE - FOOTER_HEIGHT + 14
  const swatches = STEPS.map(({ change, fill, ink }, index) => {
    const x = SIZE - MARGIN - (STEPS.length - index) * LEGEND.width
    const label = change === 0 ? '0%' : `${changeText(change).replace('.00', '')}`
    const attributes = `text-anchor="middle" fill="${ink}"`
    return [
      drawField({ x, y, width: LEGEND.width, height: LEGEND.height }, fill),
      drawText(label, { x: x + LEGEND.width / 2, y: y + 17, size: LEGEND.size, attributes }),
    ].join('')
  })
  return drawText(AREA_MEANS[language], { x: MARGIN, y: y + 18, size: 20 }) + swatches.join('')
}

function stepOf(changePct: number): (typeof STEPS)[number] {
  const distance = ({ change }: (typeof STEPS)[number]) => Math.abs(change - changePct)
  return STEPS.reduce((nearest, step) => (distance(step) < distance(nearest) ? step : nearest))
}

/** A white line stands between neighbours. */
function drawField({ x, y, width, height }: Area, fill: string): string {
  const place = `x="${whole(x)}" y="${whole(y)}" width="${whole(width)}" height="${whole(height)}"`
  return `<rect ${place} fill="${fill}" stroke="#fff" stroke-width="${PRECISION}"/>`
}

interface Lettering {
  x: number
  y: number
  size: number
  attributes?: string
}

/** All texts come from the catalogue and from this file, and none of them holds a sign that XML reserves. */
function drawText(text: string, { x, y, size, attributes = '' }: Lettering): string {
  return `<text x="${whole(x)}" y="${whole(y)}" font-size="${whole(size)}" ${attributes}>${text}</text>`
}

/** In font sizes. A Chinese character is a square; others take about 0.64. */
function widthOf(text: string): number {
  return Array.from(text).reduce((sum, character) => sum + (character > '⺀' ? 1 : 0.64), 0)
}

function whole(length: number): number {
  return Math.round(PRECISION * length)
}
