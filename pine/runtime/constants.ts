import { constant, type PineBuiltinTable } from './PineBuiltin.ts'

export const PINE_COLOR_CONSTANTS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    aqua: '#00BCD4',
    black: '#363A45',
    blue: '#2196F3',
    cyan: '#00BCD4',
    fuchsia: '#E040FB',
    gray: '#787B86',
    green: '#4CAF50',
    lime: '#00E676',
    maroon: '#880E4F',
    navy: '#311B92',
    olive: '#808000',
    orange: '#FF9800',
    purple: '#9C27B0',
    red: '#FF5252',
    silver: '#B2B5BE',
    teal: '#00897B',
    white: '#FFFFFF',
    yellow: '#FFEB3B',
  }),
)

const UNKNOWN_COLOR = '#787B86'

/** Each place has a bit of its own, because scripts add and subtract them: `display.all - display.pane`. */
export const DISPLAYS = { none: 0, pane: 1, data_window: 2, price_scale: 4, status_line: 8, all: 15 }

interface ConstantFamily {
  /** The start of each name. */
  prefix: string
  /** The members' names, separated by spaces. */
  members: string
  /** The start of each value, where it is not the prefix with "_" for its dot. */
  valuePrefix?: string
}

const CONSTANT_FAMILIES: readonly ConstantFamily[] = [
  {
    prefix: 'plot.style_',
    members: 'line linebr stepline stepline_diamond histogram columns circles cross area areabr',
  },
  {
    prefix: 'shape.',
    members: 'triangleup triangledown circle cross xcross diamond square flag arrowup arrowdown labelup labeldown',
  },
  { prefix: 'location.', members: 'abovebar belowbar top bottom absolute' },
  { prefix: 'size.', members: 'auto tiny small normal large huge' },
  { prefix: 'hline.style_', members: 'solid dashed dotted' },
  { prefix: 'line.style_', members: 'solid dashed dotted arrow_left arrow_right arrow_both' },
  { prefix: 'extend.', members: 'none left right both', valuePrefix: '' },
  { prefix: 'position.top_', members: 'left center right' },
  { prefix: 'position.middle_', members: 'left center right' },
  { prefix: 'position.bottom_', members: 'left center right' },
  { prefix: 'label.style_label_', members: 'up down center left right' },
  {
    prefix: 'label.style_',
    members: 'none xcross cross triangleup triangledown flag circle arrowup arrowdown diamond square',
  },
  { prefix: 'format.', members: 'mintick price volume percent inherit' },
  { prefix: 'order.', members: 'ascending descending' },
  { prefix: 'adjustment.', members: 'none splits dividends' },
  { prefix: 'xloc.', members: 'bar_index bar_time' },
  { prefix: 'yloc.', members: 'price abovebar belowbar' },
  { prefix: 'scale.', members: 'right left none' },
  { prefix: 'text.format_', members: 'bold italic none', valuePrefix: 'format_' },
  { prefix: 'text.wrap_', members: 'auto none', valuePrefix: 'wrap_' },
  { prefix: 'font.family_', members: 'default monospace' },
]

/** Reading these in a script gives the member alone ("small"), or the whole name ("xloc.bar_time"). */
const READ_AS_MEMBER = /^(?:(?:size|shape|location|extend)\.|text\.align_|strategy\.(?:long|short)$)/
const READ_AS_NAME = /^(?:(?:xloc|yloc|format|scale)\.|(?:label|line|hline)\.style_)/

export function registerPineConstants(): PineBuiltinTable {
  const table: PineBuiltinTable = {}
  for (const { prefix, members, valuePrefix = prefix.replace('.', '_') } of CONSTANT_FAMILIES)
    for (const member of members.split(' ')) table[prefix + member] = constant(valuePrefix + member)
  for (const [name, places] of Object.entries(DISPLAYS)) table[`display.${name}`] = constant(places)
  for (const [name, color] of PINE_COLOR_CONSTANTS) table[`color.${name}`] = constant(color)
  return table
}

/**
 * What a script gets for `namespace.member` where that is not the table's value. These families accept any member,
 * so that a constant which the table does not list still arrives as a text.
 */
export function readNamespaceConstant(namespace: string, member: string): string | undefined {
  if (namespace === 'color') return PINE_COLOR_CONSTANTS.get(member) ?? UNKNOWN_COLOR
  const name = `${namespace}.${member}`
  if (namespace.includes('.')) return undefined
  return READ_AS_MEMBER.test(name) ? member : READ_AS_NAME.test(name) ? name : undefined
}
