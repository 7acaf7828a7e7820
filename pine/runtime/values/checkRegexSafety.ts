// A match can't be interrupted, so patterns that may backtrack for long are refused before they run. This catches the
// usual ones; the worker's time limit ends the rest.

const REGEX_MAX_PATTERN_LENGTH = 256
const REGEX_MAX_VARIABLE_QUANTIFIERS = 3

/** The limits of the input, by the pattern's number of variable quantifiers. */
const REGEX_INPUT_LIMITS = [
  { length: 1000, reason: '输入超过 1000 字符' },
  { length: 1000, reason: '输入超过 1000 字符' },
  { length: 100, reason: '含 2 个可变次数量词时输入超过 100 字符' },
  { length: 30, reason: '含 3 个可变次数量词时输入超过 30 字符' },
]

/** Returns why the pattern must not run on an input of this length, or nothing when it may. */
export function checkRegexSafety(pattern: string, inputLength: number): string | undefined {
  if (pattern.length > REGEX_MAX_PATTERN_LENGTH) return `正则超过 ${REGEX_MAX_PATTERN_LENGTH} 字符`
  /** For the whole pattern and each open group, whether it holds a quantifier or an alternation. */
  const hasChoice = [false]
  const markChoice = () => (hasChoice[hasChoice.length - 1] = true)
  let variableCount = 0
  let isInClass = false

  for (let index = 0; index < pattern.length; index++) {
    const character = pattern[index]
    const quantifier = regexQuantifierAt(pattern, index)
    if (character === '\\') {
      if (/^(?:[1-9]|k<)/.test(pattern.slice(++index))) return '正则含反向引用'
    } else if (isInClass || character === '[') {
      isInClass = character !== ']'
    } else if (character === '(') {
      hasChoice.push(false)
      if (pattern[index + 1] === '?') index++
    } else if (character === '|') {
      markChoice()
    } else if (character === ')' && hasChoice.length > 1 && hasChoice.pop()) {
      if (regexQuantifierAt(pattern, index + 1)?.isVariable) return '正则对含量词或分支的分组再次重复（灾难性回溯）'
      markChoice()
    } else if (quantifier) {
      markChoice()
      if (quantifier.isVariable && ++variableCount > REGEX_MAX_VARIABLE_QUANTIFIERS) {
        return `正则含超过 ${REGEX_MAX_VARIABLE_QUANTIFIERS} 个可变次数量词`
      }
      index += quantifier.width - 1
    }
  }
  const limit = REGEX_INPUT_LIMITS[variableCount]!
  return inputLength > limit.length ? limit.reason : undefined
}

function regexQuantifierAt(pattern: string, index: number): { width: number; isVariable: boolean } | undefined {
  const [text, least, most] = /^(?:[*+?]|\{(\d+)(?:,(\d*))?\})/.exec(pattern.slice(index)) ?? []
  if (text === undefined) return undefined
  return { width: text.length, isVariable: text === '*' || text === '+' || most === '' || Number(most) > Number(least) }
}
