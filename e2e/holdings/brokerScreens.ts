/*
 * Turns a list of positions into a PNG that imitates a broker's program. The layout picks a width
 * and a drawing function, which writes plain HTML; a separate browser page renders it, and the
 * screenshot comes back as a buffer. Value, profit and percentage are worked out from quantity,
 * cost and price in one place, so the layouts can't disagree on them. Nothing is kept between
 * calls.
 */
import type { Browser } from 'playwright'

/**
 * Pages that look as brokers' programs show a list of positions, to be photographed and read. They use no style of the
 * product.
 */
export interface ShownPosition {
  name: string
  /** Without the exchange, as brokers write it. */
  code: string
  /**
   * The list and the table draw it twice, as held and as available.
   */
  quantity: number
  /**
   * Per unit, like the price. It must not be zero, or the percentage has no finite value.
   */
  cost: number
  price: number
}

type Language = 'zh' | 'en'

export interface BrokerScreen {
  /** A phone's list of two lines a position, cards with a label above each figure, or a desktop program's table. */
  layout: 'list' | 'cards' | 'table'
  language: Language
  isDark?: boolean
  positions: readonly ShownPosition[]
}

/**
 * The check with satisfies keeps the exact keys, so a misspelt word in a drawing function fails to
 * compile, while each entry still needs both languages.
 */
const WORDS = {
  positions: { zh: '持仓', en: 'Positions' },
  total: { zh: '总资产', en: 'Total assets' },
  cash: { zh: '可用资金', en: 'Cash' },
  name: { zh: '证券名称', en: 'Name' },
  code: { zh: '证券代码', en: 'Symbol' },
  value: { zh: '市值', en: 'Market value' },
  profit: { zh: '盈亏', en: 'P&L' },
  percent: { zh: '盈亏比例', en: 'P&L %' },
  quantity: { zh: '持仓', en: 'Quantity' },
  available: { zh: '可用', en: 'Available' },
  cost: { zh: '成本', en: 'Cost' },
  price: { zh: '现价', en: 'Price' },
} satisfies Record<string, Record<Language, string>>

/**
 * Widths are in CSS px. The drawing functions stand further down, which works because function
 * declarations are hoisted.
 */
const LAYOUTS: Record<BrokerScreen['layout'], { width: number; draw: (screen: BrokerScreen) => string }> = {
  list: { width: 390, draw: drawList },
  cards: { width: 390, draw: drawCards },
  table: { width: 1180, draw: drawTable },
}

/** A picture file, as a phone or a computer would take it. */
export async function photographPositions(browser: Browser, screen: BrokerScreen) {
  const { width, html } = drawBrokerScreen(screen)
  // A page opened straight from the browser gets a context of its own, so it shares no session
  // with the page under test. At a scale factor of 2, a list 390 px wide becomes a picture of 780
  // px. A long list isn't cut at the height of 400, as the screenshot takes the full page.
  const page = await browser.newPage({ viewport: { width, height: 400 }, deviceScaleFactor: 2 })
  await page.setContent(html)
  // Playwright sends the function to the page as source, so it can use nothing from this module.
  await page.evaluate(waitForFirstPaint)
  const buffer = await page.screenshot({ fullPage: true })
  await page.close()
  // The shape that Playwright's setFiles takes for a file that isn't on disk.
  return { name: 'positions.png', mimeType: 'image/png', buffer }
}

/** The browser can't photograph a page of which it has not shown anything yet. */
function waitForFirstPaint(): Promise<void> {
  return new Promise((resolve) => {
    const observer = new PerformanceObserver((list) => {
      if (list.getEntriesByName('first-contentful-paint').length > 0) resolve()
    })
    // The paint may have happened before the observer exists. Without the buffered entries the
    // promise could then wait for ever.
    observer.observe({ type: 'paint', buffered: true })
  })
}

/** The width in CSS px that the page is meant for, and the page itself. */
function drawBrokerScreen(screen: BrokerScreen): { width: number; html: string } {
  const { width, draw } = LAYOUTS[screen.layout]
  const [ground, text, muted, line] = screen.isDark
    ? ['#15181d', '#e8e8e8', '#8a9099', '#2b3037']
    : ['#ffffff', '#222222', '#8a8a8a', '#eeeeee']
  // Gains are red and losses green, as is usual in China. A card's grid has three columns, so its
  // six cells fill two rows, while a list row has four columns of two lines each.
  const html = `<!doctype html><meta charset="utf-8"><style>
    body { margin: 0; background: ${ground}; color: ${text}; font: 15px "Noto Sans CJK SC", sans-serif; }
    header { padding: 12px; font-size: 17px; text-align: center; }
    .sum { display: flex; justify-content: space-between; padding: 8px 12px; border-bottom: 6px solid ${line}; }
    .row { display: grid; grid-template-columns: 1.2fr 1fr 0.8fr 1fr; padding: 9px 12px; border-bottom: 1px solid ${line}; }
    .row > div { text-align: right; } .row > div:first-child { text-align: left; }
    .muted, small { color: ${muted}; font-size: 13px; } small { display: block; }
    .card { padding: 12px; border-bottom: 6px solid ${line}; }
    .card > div { display: grid; grid-template-columns: 1fr 1fr 1fr; gap: 8px; margin-top: 8px; }
    table { width: 100%; border-collapse: collapse; font-size: 13px; }
    td, th { padding: 6px 10px; border: 1px solid ${line}; text-align: right; font-weight: normal; }
    td:nth-child(-n+2), th:nth-child(-n+2) { text-align: left; }
    .up { color: #e03434; } .down { color: #1a9a50; }
  </style>${draw(screen)}`
  return { width, html }
}

/**
 * Draws no code, so a reader can tell the instrument by its name alone.
 */
function drawList({ language, positions }: BrokerScreen): string {
  const word = (name: keyof typeof WORDS) => WORDS[name][language]
  const rows = positions.map((own) => {
    const { value, profit, percent, tone } = figuresOf(own)
    return `<div class="row"><div>${own.name}<small>${amount(value)}</small></div>
      <div class="${tone}">${signed(profit)}<br>${percent}</div>
      <div>${own.quantity}<br>${own.quantity}</div><div>${own.cost.toFixed(3)}<br>${own.price.toFixed(3)}</div></div>`
  })
  return `${headOf(language, positions)}<div class="row muted"><div>${word('value')}</div><div>${word('profit')}</div>
    <div>${word('quantity')}/${word('available')}</div><div>${word('cost')}/${word('price')}</div></div>${rows.join('')}`
}

function drawCards({ language, positions }: BrokerScreen): string {
  const cell = (name: keyof typeof WORDS, text: string, tone = '') =>
    `<span class="${tone}"><small>${WORDS[name][language]}</small>${text}</span>`
  const cards = positions.map((own) => {
    const { value, profit, percent, tone } = figuresOf(own)
    return `<div class="card">${own.name} <span class="muted">${own.code}</span><div>
      ${cell('value', amount(value))}${cell('quantity', String(own.quantity))}${cell('profit', signed(profit), tone)}
      ${cell('price', own.price.toFixed(2))}${cell('cost', own.cost.toFixed(3))}${cell('percent', percent, tone)}
      </div></div>`
  })
  return headOf(language, positions) + cards.join('')
}

/**
 * Has no header with totals, unlike the other two, and colours the whole row by its profit.
 */
function drawTable({ language, positions }: BrokerScreen): string {
  // The cells below must keep this order, since nothing else ties a figure to its heading.
  const heads = ['code', 'name', 'quantity', 'available', 'cost', 'price', 'value', 'profit', 'percent'] as const
  const rows = positions.map((own) => {
    const { value, profit, percent, tone } = figuresOf(own)
    const cells = [own.code, own.name, own.quantity, own.quantity, own.cost.toFixed(3), own.price.toFixed(2)]
    const texts = [...cells, amount(value), signed(profit), percent]
    return `<tr class="${tone}">${texts.map((text) => `<td>${text}</td>`).join('')}</tr>`
  })
  const head = heads.map((name) => `<th>${WORDS[name][language]}</th>`).join('')
  return `<table><tr class="muted">${head}</tr>${rows.join('')}</table>`
}

/**
 * The sum starts at the 5000 of cash that is printed beside it, so the two must change together.
 * Positions worth 89,309 and 8,540 give 102,849.00, and no positions give 5,000.00.
 */
function headOf(language: Language, positions: readonly ShownPosition[]): string {
  const total = positions.reduce((sum, own) => sum + figuresOf(own).value, 5000)
  return `<header>${WORDS.positions[language]}</header><div class="sum">
    <span><small>${WORDS.total[language]}</small>${amount(total)}</span>
    <span><small>${WORDS.cash[language]}</small>5,000.00</span></div>`
}

/**
 * For 1100 units at a cost of 72.259 and a price of 81.19, the value is 89,309, the profit 9,824.1
 * and the percentage +12.36%. A profit of exactly zero counts as up.
 */
function figuresOf({ quantity, cost, price }: ShownPosition) {
  const profit = (price - cost) * quantity
  return {
    value: price * quantity,
    profit,
    percent: `${signed((price / cost - 1) * 100)}%`,
    tone: profit < 0 ? 'down' : 'up',
  }
}

const amount = (value: number) => value.toLocaleString('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 })
/**
 * A negative number brings its own minus, so only the plus is added: 9824.1 becomes +9,824.10,
 * -1452 becomes -1,452.00, and 0 stays 0.00.
 */
const signed = (value: number) => (value > 0 ? '+' : '') + amount(value)
