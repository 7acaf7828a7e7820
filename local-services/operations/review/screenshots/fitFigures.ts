// Finds quantity and cost among the figures of a position. They are right when the others follow from them.

/** The columns of a list of positions that matter here. */
export type Field = 'quantity' | 'cost' | 'price' | 'marketValue' | 'pnl'

export interface Figure {
  value: number
  /** Half of its last decimal place. */
  rounding: number
  isSigned: boolean
  isPercent: boolean
  /** What the column's heading says, when it could be read. */
  field?: Field | undefined
}

export type Position = Partial<Record<Field, number>>

export interface FittedPosition extends Position {
  /** Whether the figures on the screen speak for quantity and cost. Without them, they are only what was read. */
  isProven: { quantity: boolean; cost: boolean }
  /** Whether a quantity or cost was read that other figures speak against. */
  isDoubtful: { quantity: boolean; cost: boolean }
}

const FIELDS: readonly Field[] = ['quantity', 'cost', 'price', 'marketValue', 'pnl']
/** Half a cent, since figures are rounded after they were added up. */
const SLACK = 0.005

/**
 * Quantity times price is the market value, and price less cost, times quantity, is the profit. Where both hold, headings
 * don't matter. Else the headings tell which figure is which, and one of the two has to hold.
 */
export function fitFigures(figures: readonly Figure[]): FittedPosition {
  const found = findByEquations(figures)
  if (found) return { ...found, isProven: BOTH, isDoubtful: NEITHER }
  const [value, ...others] = findValues(figures.filter(isSize))
  const isAgreed = others.every(
    ({ quantity, price }) => isSame(quantity, value!.quantity) && isSame(price, value!.price),
  )
  const named: Partial<Record<Field, Figure>> = value && isAgreed ? { ...value } : {}
  for (const figure of figures) if (figure.field && !figure.isPercent) named[figure.field] ??= figure
  const { quantity, cost, price, marketValue, pnl } = named
  const hasValue = holds(isValue, quantity, price, marketValue)
  const byPrice = holds(isProfit, quantity, cost, price, pnl)
  const hasProfit = byPrice === true || (holds(isRest, quantity, cost, marketValue, pnl) ?? byPrice)
  return {
    ...valuesOf(named),
    // A small profit fits many quantities, so it says nothing against the market value.
    isProven: { quantity: hasValue ?? hasProfit === true, cost: hasProfit === true },
    isDoubtful: {
      quantity: hasValue === false || (hasValue === undefined && hasProfit === false),
      cost: hasProfit === false,
    },
  }
}

const BOTH = { quantity: true, cost: true }
const NEITHER = { quantity: false, cost: false }

type Equation = (...terms: Figure[]) => boolean

/** Undefined when a term of the equation isn't there. */
function holds(equation: Equation, ...terms: (Figure | undefined)[]): boolean | undefined {
  return terms.every((term) => term !== undefined) ? equation(...terms) : undefined
}

const isValue = (quantity: Figure, price: Figure, marketValue: Figure) =>
  isClose(quantity.value * price.value, marketValue.value, marketValue.rounding)

/**
 * A broker's cost has more decimals than it shows. A price has not. The profit's sign is easily missed, but price and cost
 * are known here by their headings or by the market value.
 */
const isProfit = (quantity: Figure, cost: Figure, price: Figure, pnl: Figure) =>
  isSameSize((price.value - cost.value) * quantity.value, pnl, quantity.value * cost.rounding)

const isRest = (quantity: Figure, cost: Figure, marketValue: Figure, pnl: Figure) =>
  isSameSize(
    marketValue.value - quantity.value * cost.value,
    pnl,
    marketValue.rounding + quantity.value * cost.rounding,
  )

const isShare = (percent: Figure, cost: Figure, price: Figure) =>
  isSameSize((price.value / cost.value - 1) * 100, percent, 0)

function isSameSize(value: number, figure: Figure, rounding: number): boolean {
  return isClose(Math.abs(value), Math.abs(figure.value), figure.rounding + rounding)
}

function isClose(a: number, b: number, rounding: number): boolean {
  return Math.abs(a - b) <= rounding + SLACK
}

/**
 * The one position whose market value is right, and whose profit or its share is too. Headings decide between several.
 */
function findByEquations(figures: readonly Figure[]): Position | undefined {
  const percents = figures.filter(({ isPercent }) => isPercent)
  const amounts = figures.filter(({ isPercent }) => !isPercent)
  const sizes = figures.filter(isSize)
  // Without a heading, whole numbers are more likely units, such as those that may be sold.
  const costs = sizes.filter(({ field, rounding }) => field === 'cost' || rounding < 0.5)
  const found = new Map<string, { position: Position; named: number }>()
  for (const { quantity, price, marketValue } of findValues(sizes)) {
    for (const cost of costs) {
      const known = [quantity, price, marketValue, cost]
      if (!isDistinct(...known)) continue
      const pnl = amounts.find((other) => isDistinct(...known, other) && isProfit(quantity, cost, price, other))
      if (!pnl && !percents.some((percent) => isShare(percent, cost, price))) continue
      const terms = { quantity, cost, price, marketValue, pnl }
      const named = FIELDS.filter((field) => terms[field]?.field === field).length
      const key = `${quantity.value} ${cost.value}`
      if (named > (found.get(key)?.named ?? -1)) found.set(key, { position: valuesOf(terms), named })
    }
  }
  const [best, next] = [...found.values()].toSorted((a, b) => b.named - a.named)
  return best && best.named !== next?.named ? best.position : undefined
}

function isSize({ value, isSigned, isPercent }: Figure): boolean {
  return value > 0 && !isSigned && !isPercent
}

function isSame(a: Figure, b: Figure): boolean {
  return a.value === b.value
}

/** Every quantity and price that give one of the other figures. The mainland trades whole units, at prices with decimals. */
function findValues(sizes: readonly Figure[]): Record<'quantity' | 'price' | 'marketValue', Figure>[] {
  const quantities = sizes.filter(({ value }) => Number.isInteger(value))
  const prices = sizes.filter(({ rounding }) => rounding < 0.5)
  return quantities.flatMap((quantity) =>
    prices.flatMap((price) => {
      const marketValue = sizes.find((own) => isDistinct(quantity, price, own) && isValue(quantity, price, own))
      return marketValue ? { quantity, price, marketValue } : []
    }),
  )
}

function valuesOf(terms: Partial<Record<Field, Figure | undefined>>): Position {
  return Object.fromEntries(FIELDS.flatMap((field) => (terms[field] ? [[field, terms[field].value]] : [])))
}

function isDistinct(...figures: Figure[]): boolean {
  return new Set(figures).size === figures.length
}
