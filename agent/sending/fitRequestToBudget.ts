import type { EntryData, TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { jsonBytes } from '#packages/core/records/jsonBytes.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'

/** What a request can do without, the least needed first. Each step returns undefined when it has nothing to take away. */
const CUTS: ((request: TurnRequest) => TurnRequest | undefined)[] = [
  ({ clientResearch, ...rest }) => (clientResearch ? rest : undefined),
  (request) => cutEntryData(request, ['backtest'], 'trades', 'rows'),
  (request) => cutEntryData(request, ['backtest', 'optimization'], 'script', 'source'),
  (request) => {
    // A script can't be repaired without its source.
    if (request.pineFix?.entryScript || request.entry?.data?.kind !== 'script') return undefined
    const { data: _data, ...entry } = request.entry
    return { ...request, entry }
  },
]

/** Returns the request, or the first copy with less in it that fits, or undefined when none does. */
export function fitRequestToBudget(request: TurnRequest, maxBytes: number): TurnRequest | undefined {
  let fitted = request
  if (jsonBytes(fitted) <= maxBytes) return fitted
  for (const cut of CUTS) {
    const shorter = cut(fitted)
    if (!shorter) continue
    fitted = shorter
    if (jsonBytes(fitted) <= maxBytes) return fitted
  }
  return undefined
}

function cutEntryData(
  request: TurnRequest,
  kinds: EntryData['kind'][],
  part: string,
  field: string,
): TurnRequest | undefined {
  const { entry } = request
  const holder = fieldsOf(entry?.data?.[part])
  if (!entry?.data || !kinds.includes(entry.data.kind) || holder[field] === undefined) return undefined
  const { [field]: _cut, ...kept } = holder
  return { ...request, entry: { ...entry, data: { ...entry.data, [part]: kept, truncated: true } } }
}
