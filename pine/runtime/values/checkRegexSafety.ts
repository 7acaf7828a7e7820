// A match can't be interrupted, so patterns that may backtrack for long are refused before they run. This catches the
// usual ones; the worker's time limit ends the rest.

const REGEX_MAX_PATTERN_LENGTH = 256
const REGEX_MAX_VARIABLE_QUANTIFIERS = 3
/** Each choice between two ways may double the work, so these make up to a thousand attempts at each position. */
const REGEX_MAX_CHOICES = 10

/** The limits of the input, by the pattern's number of variable quantifiers. */
const REGEX_INPUT_LIMITS = [
  { length: 1000, reason: '输入超过 1000 字符' },
  { length: 1000, reason: '输入超过 1000 字符' },
  { length: 100, reason: '含 2 个可变次数量词时输入超过 100 字符' },
  { length: 30, reason: '含 3 个可变次数量词时输入超过 30 字符' },
]
const REPEATED_CHOICES = '正则对含量词或分支的分组再次重复（灾难性回溯）'

/** What the whole pattern, or a group, holds. A group that is repeated counts once for each round. */
interface GroupTally {
  hasChoice: boolean
  variableQuantifiers: number
  /** Each "|" and "?" within the group. */
  choices: number
  /** The same, except that an alternation outside any repeated group only counts the doublings that it amounts to. */
  doublings: number
  /** The "|" of the group itself. */
  ownBars: number
}

interface RegexQuantifier {
  width: number
  isVariable: boolean
  /** How often a fixed quantifier repeats what stands before it. */
  rounds: number
}

/** Returns why the pattern must not run on an input of this length, or nothing when it may. */
export function checkRegexSafety(pattern: string, inputLength: number): string | undefined {
  if (pattern.length > REGEX_MAX_PATTERN_LENGTH) return `正则超过 ${REGEX_MAX_PATTERN_LENGTH} 字符`
  const groups = [emptyTally()]
  let writtenVariableCount = 0
  let isInClass = false

  for (let index = 0; index < pattern.length; index++) {
    const group = groups.at(-1)!
    const character = pattern[index]
    const quantifier = regexQuantifierAt(pattern, index)
    if (character === '\\') {
      if (/^(?:[1-9]|k<)/.test(pattern.slice(++index))) return '正则含反向引用'
    } else if (isInClass || character === '[') {
      isInClass = character !== ']'
    } else if (character === '(') {
      groups.push(emptyTally())
      if (pattern[index + 1] === '?') index++
    } else if (character === '|') {
      group.hasChoice = true
      group.ownBars++
    } else if (character === ')' && groups.length > 1) {
      const repeat = regexQuantifierAt(pattern, index + 1)
      if (group.hasChoice && repeat?.isVariable) return REPEATED_CHOICES
      groups.pop()
      addGroup(groups.at(-1)!, group, repeat?.rounds ?? 1)
    } else if (quantifier) {
      group.hasChoice = true
      if (quantifier.isVariable) {
        group.variableQuantifiers++
        if (++writtenVariableCount > REGEX_MAX_VARIABLE_QUANTIFIERS)
          return `正则含超过 ${REGEX_MAX_VARIABLE_QUANTIFIERS} 个可变次数量词`
      } else if (character === '?') {
        group.choices++
        group.doublings++
      }
      index += quantifier.width - 1
    }
  }
  const whole = emptyTally()
  for (const group of groups.toReversed()) addGroup(whole, group, 1)
  if (whole.variableQuantifiers > REGEX_MAX_VARIABLE_QUANTIFIERS || whole.doublings > REGEX_MAX_CHOICES)
    return REPEATED_CHOICES
  const limit = REGEX_INPUT_LIMITS[whole.variableQuantifiers]!
  return inputLength > limit.length ? limit.reason : undefined
}

function emptyTally(): GroupTally {
  return { hasChoice: false, variableQuantifiers: 0, choices: 0, doublings: 0, ownBars: 0 }
}

function addGroup(outer: GroupTally, group: GroupTally, rounds: number): void {
  const choices = (group.choices + group.ownBars) * rounds
  outer.hasChoice ||= group.hasChoice
  outer.variableQuantifiers += group.variableQuantifiers * rounds
  outer.choices += choices
  outer.doublings += rounds > 1 ? choices : group.doublings + Math.log2(group.ownBars + 1)
}

/** A "?" behind a quantifier makes that one lazy, and is a part of it. */
function regexQuantifierAt(pattern: string, index: number): RegexQuantifier | undefined {
  const [text, least, most] = /^(?:[*+?]|\{(\d+)(?:,(\d*))?\})\??/.exec(pattern.slice(index)) ?? []
  if (text === undefined) return undefined
  const isVariable = /^[*+]/.test(text) || most === '' || Number(most) > Number(least)
  return { width: text.length, isVariable, rounds: Number(least ?? 1) }
}
