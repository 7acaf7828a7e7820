import type { Page } from 'playwright'
import { LAYERS } from '#e2e/everyButton/frameButtons.ts'
import { DEFAULT_SHORTCUT_BINDINGS } from '#packages/core/shortcuts/shortcutTable.ts'
import { dragFinger } from '#e2e/phone/gestures.ts'
import { findTarget, type Target } from './findTarget.ts'

interface Point {
  x: number
  y: number
}

const SHORTCUTS = Object.values(DEFAULT_SHORTCUT_BINDINGS).map((binding) => binding.replace('Ctrl', 'Control'))
const PLAIN_KEYS =
  'Enter Tab Shift+Tab Space ArrowDown ArrowUp ArrowRight Escape Control+A Control+C Control+V 6 a'.split(' ')
const TOOL_KEYS = (['TREND_LINE', 'HORIZONTAL_LINE', 'FIB_RETRACEMENT', 'TEXT'] as const).map(
  (id) => DEFAULT_SHORTCUT_BINDINGS[id],
)
const TEXTS = ['0', '-1', '3', '0.001', '1e99', '99999999', '600519', 'BTC', 'ma', ' ', '岚川', '<b>"\\(', '2024-02-30']
const MAX_DRAG_PX = 300
/** Longer than any control waits to tell a hold from a tap. */
const HOLD_MS = 700
const GESTURES = {
  pointer: ['click', 'double click', 'right click', 'drag', 'drag', 'wheel'],
  finger: ['click', 'double click', 'hold', 'drag', 'drag'],
} as const

/** Clicks, types and drags at random, with the real pointer or finger and the keyboard, and keeps a log of what it did. */
export class Monkey {
  readonly log: string[] = []
  readonly controlsPressed = new Set<string>()
  readonly pressesByPlace = new Map<Target['place'], number>()
  /** A drawing lies there, if one was made, so later gestures return to these points. */
  private readonly chartPoints: Point[] = []

  constructor(
    private readonly random: () => number,
    private readonly isPhone: boolean,
  ) {}

  private get moves(): [weight: number, move: (page: Page) => Promise<unknown>][] {
    return [
      [60, (page) => this.useControl(page)],
      [8, (page) => (this.isPhone ? this.stepBack(page) : this.press(page, this.pick(SHORTCUTS)))],
      [this.isPhone ? 0 : 8, (page) => this.press(page, this.pick(PLAIN_KEYS))],
      [3, (page) => this.draw(page)],
      [14, (page) => this.useChart(page)],
      [3, (page) => this.gesture(page, this.pointIn({ x: 0, y: 0, ...page.viewportSize()! }), 'anywhere')],
    ]
  }

  /** One move is one action, or a few that belong together. */
  async move(page: Page): Promise<void> {
    const { moves } = this
    let rest = this.random() * moves.reduce((sum, [weight]) => sum + weight, 0)
    const [, move] = moves.find(([weight]) => (rest -= weight) <= 0)!
    await move(page)
  }

  private async useControl(page: Page): Promise<void> {
    const target = await page.evaluate(findTarget, { roll: this.random(), layers: LAYERS })
    if (!target) return this.leave(page)
    this.controlsPressed.add(target.name)
    this.pressesByPlace.set(target.place, (this.pressesByPlace.get(target.place) ?? 0) + 1)
    if (this.random() < 0.12) return this.gesture(page, target, target.name)
    await this.click(page, target, target.name)
    if (!target.takesText) return
    if (this.random() < 0.6) await this.press(page, 'Control+A')
    const text = this.pick(TEXTS)
    this.log.push(`type ${text}`)
    await page.keyboard.insertText(text)
    if (this.random() < 0.5) await this.press(page, 'Enter')
  }

  /** Half of the time it keeps the tool that is in hand, which may come from a menu. A phone may have a keyboard too. */
  private async draw(page: Page): Promise<void> {
    if (this.random() < 0.5) await this.press(page, this.pick(TOOL_KEYS))
    for (let i = 0; i < 3; i++) await this.click(page, await this.newChartPoint(page), 'the chart')
  }

  private async useChart(page: Page): Promise<void> {
    const isReturn = this.chartPoints.length > 0 && this.random() < 0.6
    const point = isReturn ? this.pick(this.chartPoints.slice(-6)) : await this.newChartPoint(page)
    await this.gesture(page, point, 'the chart')
  }

  private async newChartPoint(page: Page): Promise<Point> {
    const boxes = await page.evaluate(() =>
      [...document.querySelectorAll('.chart-container')].map((chart) => chart.getBoundingClientRect().toJSON()),
    )
    const point = this.pointIn(this.pick(boxes) ?? { x: 0, y: 0, ...page.viewportSize()! })
    this.chartPoints.push(point)
    return point
  }

  private async gesture(page: Page, point: Point, name: string): Promise<void> {
    const kind = this.pick(GESTURES[this.isPhone ? 'finger' : 'pointer'])
    if (kind === 'drag') return this.drag(page, point, name)
    this.log.push(`${kind} ${name} at ${point.x},${point.y}`)
    if (kind === 'wheel') {
      await page.mouse.move(point.x, point.y)
      return page.mouse.wheel(0, (this.random() - 0.5) * 2000)
    }
    if (kind === 'hold') return dragFinger(page, point, {}, HOLD_MS)
    if (this.isPhone) {
      await page.touchscreen.tap(point.x, point.y)
      if (kind === 'double click') await page.touchscreen.tap(point.x, point.y)
      return
    }
    const button = kind === 'right click' ? 'right' : 'left'
    await page.mouse.click(point.x, point.y, { button, clickCount: kind === 'double click' ? 2 : 1 })
  }

  private async drag(page: Page, from: Point, name: string): Promise<void> {
    const size = 2 * MAX_DRAG_PX
    const to = this.pointIn({ x: from.x - MAX_DRAG_PX, y: from.y - MAX_DRAG_PX, width: size, height: size })
    this.log.push(`drag ${name} from ${from.x},${from.y} to ${to.x},${to.y}`)
    if (this.isPhone) return dragFinger(page, from, { x: to.x - from.x, y: to.y - from.y })
    await page.mouse.move(from.x, from.y)
    await page.mouse.down()
    await page.mouse.move(to.x, to.y, { steps: 2 })
    if (this.random() < 0.2) await this.press(page, this.pick(SHORTCUTS))
    await page.mouse.up()
  }

  private click(page: Page, { x, y }: Point, name: string): Promise<void> {
    this.log.push(`click ${name} at ${x},${y}`)
    return this.isPhone ? page.touchscreen.tap(x, y) : page.mouse.click(x, y)
  }

  /** The usual way out of a layer. */
  leave(page: Page): Promise<void> {
    return this.isPhone ? this.stepBack(page) : this.press(page, 'Escape')
  }

  /** As with a phone's own button, though never out of the product. */
  private stepBack(page: Page): Promise<void> {
    this.log.push('step back')
    return page.evaluate(async () => {
      // Unlike `history.back()`, it waits for its turn and fails at the first entry. A layer may refuse the step.
      const { committed, finished } = navigation.back()
      await Promise.allSettled([committed, finished])
    })
  }

  private press(page: Page, key: string): Promise<void> {
    this.log.push(`press ${key}`)
    return page.keyboard.press(key)
  }

  private pointIn({ x, y, width, height }: Point & { width: number; height: number }): Point {
    return { x: Math.round(x + this.random() * width), y: Math.round(y + this.random() * height) }
  }

  private pick<Item>(items: readonly Item[]): Item {
    return items[Math.floor(this.random() * items.length)]!
  }
}
