import type { Turns } from './turns.ts'

/** Characters. The text is encoded piece by piece too, since one pass over megabytes would be a long step again. */
const PIECE_LENGTH = 2 ** 16

/** A reply's data whose list `Key` is still to be worked out. An undefined item is a step that found nothing. */
export type WithLazyList<Data, Key extends keyof Data> = Omit<Data, Key> &
  Record<Key, Iterable<(Data[Key] extends (infer Item)[] ? Item : never) | undefined>>

/** Like `succeed`, for data with one long list. Its items are worked out and written as JSON in turns. */
export async function succeedWithList<Key extends string>(
  turns: Turns,
  key: Key,
  { [key]: items, ...rest }: Record<Key, Iterable<unknown>>,
): Promise<Response> {
  const end = ']}}'
  const pieces: Buffer[] = []
  let text = JSON.stringify({ success: true, data: { ...rest, [key]: [] } }).slice(0, -end.length)
  let separator = ''
  for (const item of items) {
    if (item !== undefined) {
      text += separator + JSON.stringify(item)
      separator = ','
    }
    if (text.length >= PIECE_LENGTH) {
      pieces.push(Buffer.from(text))
      text = ''
    }
    if (turns.isOver) await turns.next()
  }
  pieces.push(Buffer.from(text + end))
  return new Response(Buffer.concat(pieces), { headers: { 'Content-Type': 'application/json' } })
}

/** Like `map`, but each result is worked out only when it is asked for. */
export function* mapLazily<Item, Result>(items: Iterable<Item>, step: (item: Item) => Result): Iterable<Result> {
  for (const item of items) yield step(item)
}
