import { every, Turns } from '#local-services/http/turns.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { IMAGE_KIND } from '#local-services/operations/uploads/Images.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { PICTURED_KINDS, type TurnStore } from './TurnStore.ts'

const log = createLogger('Agent')

const IMAGE_NAME = /image-[\da-f-]{36}\.\w+/g

interface OldPictures {
  owner: string
  names: ReadonlySet<string>
  /** When they were listed. */
  sinceMs: number
}

/**
 * Erases conversations that have lain in the bin for long enough, and pictures that belong to nothing. An account may
 * have thousands of each, so this pauses between its steps. A service that ends meanwhile goes on after the next start.
 */
export class Expiry extends Owner {
  private readonly ended = new AbortController()
  private erasing: Promise<void> | undefined

  constructor(
    private readonly operations: Operations,
    private readonly store: TurnStore,
  ) {
    super()
    this.own(() => this.ended.abort())
  }

  start(): void {
    const erase = () => {
      this.erase().catch((error: unknown) => {
        if (!this.isDisposed) log.error('What has expired could not be erased', error)
      })
    }
    this.own(every(HOUR_MS, erase))
    erase()
  }

  erase(): Promise<void> {
    return (this.erasing ??= this.eraseExpired().finally(() => (this.erasing = undefined)))
  }

  private async eraseExpired(): Promise<void> {
    const turns = new Turns(undefined, this.ended.signal)
    const sinceMs = this.operations.now()
    const pictures = this.operations.images.listOld()
    for (const { owner, id, turnIds } of this.store.conversations.listExpired()) {
      if (!pictures.has(owner)) pictures.set(owner, new Set())
      for (const turnId of turnIds) {
        for (const name of this.store.eraseTurn(owner, turnId)) pictures.get(owner)!.add(name)
        if (turns.isOver) await turns.next()
      }
      this.store.conversations.erase(owner, id)
    }
    for (const [owner, names] of pictures)
      if (names.size > 0) await this.erasePictures({ owner, names, sinceMs }, turns)
  }

  /** Those that are used get a new time, and are looked at again after as long. */
  private async erasePictures({ owner, names, sinceMs }: OldPictures, turns: Turns): Promise<void> {
    const { database, images, documentsOf } = this.operations
    const docs = documentsOf(owner)
    const used = await findUsed(docs, turns)
    for (const name of names) {
      database.transaction(() => {
        const image = docs.get(IMAGE_KIND, name)
        // A question or a ticket that has begun to use it meanwhile has given it a new time.
        if (!image || image.at >= sinceMs) return
        if (used.has(name)) docs.touch(IMAGE_KIND, name)
        else images.remove(docs, name)
      })
      if (turns.isOver) await turns.next()
    }
  }
}

/** The names of the pictures that an account's questions and tickets have. */
async function findUsed(docs: Documents, turns: Turns): Promise<ReadonlySet<string>> {
  const used = new Set<string>()
  for (const kind of PICTURED_KINDS) {
    for (const key of docs.keys(kind)) {
      const text = docs.getText(kind, key)?.json.toString('latin1') ?? ''
      for (const [name] of text.matchAll(IMAGE_NAME)) used.add(name)
      if (turns.isOver) await turns.next()
    }
  }
  return used
}
