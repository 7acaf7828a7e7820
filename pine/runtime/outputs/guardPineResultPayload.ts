import { RESULT_NESTING_LIMIT, RESULT_STRING_LIMIT } from '#pine/limits.ts'
import { PineRuntimeError } from '#pine/PineRuntimeError.ts'

/**
 * Throws for a result that could not safely be posted to another thread: one with too much text, a cycle or too many
 * levels. An object that two branches share counts in both.
 */
export function guardPineResultPayload(result: object): void {
  measureText(result, [], 0)
}

/** Returns `textLength` plus the length of all texts within the object. */
function measureText(object: object, path: object[], textLength: number): number {
  if (path.includes(object)) throw new PineRuntimeError('脚本结果包含循环对象，无法安全传输')
  if (path.length >= RESULT_NESTING_LIMIT) throw new PineRuntimeError(`脚本结果嵌套超过上限 ${RESULT_NESTING_LIMIT}`)
  path.push(object)
  const children = childrenOf(object)
  let total = textLength
  for (let i = 0; i < children.length; i++) {
    const child = children[i]
    if (typeof child === 'string') total += child.length
    else if (typeof child === 'object' && child !== null) total = measureText(child, path, total)
    if (total > RESULT_STRING_LIMIT)
      throw new PineRuntimeError(`脚本结果字符串载荷超过上限 ${RESULT_STRING_LIMIT}（请求 ${total}）`)
  }
  path.pop()
  return total
}

function childrenOf(object: object): readonly unknown[] {
  if (Array.isArray(object)) return object
  if (ArrayBuffer.isView(object)) return []
  if (object instanceof Map) return [...object.keys(), ...object.values()]
  return object instanceof Set ? [...object] : Object.values(object)
}
