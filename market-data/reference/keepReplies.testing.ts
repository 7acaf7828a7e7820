// Compares the records that a reader makes with those that the service has sent.
import type { connectDataService } from '#market-data/dataService.testing.ts'
import { isJsonObject, listOf, scalarText } from '#packages/core/records/readFields.ts'

type Columns = ReadonlyMap<string, unknown>

const plainName = (name: string) => name.replaceAll('_', '').toLowerCase()
/** A record within the record counts as empty. */
const textOf = (value: unknown) => scalarText(value) ?? ''

/**
 * Keeps all replies from here on. What it returns tells which fields of a record do not hold what the column of their
 * name does, in the sent record that is most like it, and which have no such column and hold what another field's does.
 */
export function keepReplies(service: ReturnType<typeof connectDataService>) {
  const replies: Promise<unknown>[] = []
  service.intercept((_, serve) => {
    const reply = serve().then(async (response) => {
      const body: unknown = await response.json()
      tellApart(body)
      return Response.json(body, response)
    })
    replies.push(reply.then((response) => response.clone().json()))
    return reply
  })
  return async () => {
    const sent = (await Promise.all(replies)).flatMap(recordsIn)
    return (record: object) => findMisread(record, sent)
  }
}

/** Two columns of a record that happen to hold one number could be taken for each other. */
function tellApart(reply: unknown): void {
  if (Array.isArray(reply)) reply.forEach(tellApart)
  if (!isJsonObject(reply)) return
  const known = new Set<unknown>()
  for (const [name, value] of Object.entries(reply)) {
    if (typeof value === 'number' && known.has(value)) reply[name] = value + known.size / 1000
    known.add(reply[name])
    tellApart(value)
  }
}

function recordsIn(reply: unknown): Columns[] {
  if (!isJsonObject(reply)) return listOf(reply).flatMap(recordsIn)
  const columns = Object.entries(reply)
  return [
    new Map(columns.map(([name, value]) => [plainName(name), value])),
    ...columns.flatMap(([, value]) => recordsIn(value)),
  ]
}

function findMisread(record: object, sent: readonly Columns[]): string[] {
  const fields = Object.entries(record).map(([field, value]) => ({ field, column: plainName(field), value }))
  let closest = { named: 0, misread: [] as string[], columns: new Map() as Columns }
  for (const columns of sent) {
    const named = fields.filter(({ column }) => columns.has(column))
    const misread = named.flatMap(({ field, column, value }) =>
      textOf(columns.get(column)) === textOf(value) ? [] : field,
    )
    const isCloser = named.length === closest.named && misread.length < closest.misread.length
    if (named.length > closest.named || isCloser) closest = { named: named.length, misread, columns }
  }
  const { misread, columns } = closest
  const ofFields = new Set(fields.map(({ column }) => column))
  const textsOf = (isOfField: boolean) =>
    new Set([...columns].flatMap(([name, value]) => (ofFields.has(name) === isOfField ? textOf(value) : [])))
  const [taken, free] = [textsOf(true), textsOf(false)]
  const doubled = fields.flatMap(({ field, column, value }) => {
    const text = textOf(value)
    return !columns.has(column) && Number(text) !== 0 && taken.has(text) && !free.has(text) ? field : []
  })
  return [...misread, ...doubled]
}
