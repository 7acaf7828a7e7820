// How the hub's screens ask the drill service. An answer counts only for the latest request, and what belongs to
// another player, board or scope is never shown in the meantime. Places and records belong to an official day, so
// everything is read again when the next one begins.
import { useCallback, useEffect, useRef, useState } from 'react'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'
import { useOfficialDay } from '#features/training-hub/official/useMinuteTick.ts'

export type ReadStatus = 'loading' | 'ready' | 'error'

const log = createLogger('trainingHub')

interface Read<Data> {
  status: ReadStatus
  /** What was read last for this key. It stays while it is read again, and after a failure. */
  data: Data | null
  /** Why the last request has failed. */
  failure: unknown
  reload: () => void
}

/** Reads one record, and again for another key. Without a key, nothing is asked. */
export function useRecord<Data>(
  key: string | null,
  read: (signal: AbortSignal) => Promise<Data>,
  version: unknown = 0,
): Read<Data> {
  const [held, setHeld] = useState<{ key: string; status: ReadStatus; data: Data | null; failure?: unknown }>()
  const [attempt, setAttempt] = useState(0)
  const day = useOfficialDay()
  const latestRead = useRef(read)
  useEffect(() => void (latestRead.current = read))

  useEffect(() => {
    if (key === null) return undefined
    const settle = (answer: { status: ReadStatus; data?: Data; failure?: unknown }) =>
      setHeld((before) => ({ data: before?.key === key ? before.data : null, ...answer, key }))
    return readThroughOutage(
      (signal) => latestRead.current(signal),
      (data) => settle({ status: 'ready', data }),
      (failure) => {
        log.warn('The service has not answered.', failure)
        settle({ status: 'error', failure })
      },
    )
  }, [key, attempt, version, day])

  const reload = useCallback(() => {
    setHeld((before) => before && { ...before, status: 'loading' })
    setAttempt((count) => count + 1)
  }, [])
  const current = held?.key === key ? held : undefined
  return {
    status: current?.status ?? 'loading',
    data: current?.data ?? null,
    failure: current?.failure,
    reload,
  }
}

/** Rises when a value becomes another one, but not when it first becomes known. Null stands for unknown. */
export function useChangeCount(value: string | null): number {
  const [held, setHeld] = useState({ value, count: 0 })
  if (value !== null && value !== held.value) {
    setHeld({ value, count: held.count + (held.value === null ? 0 : 1) })
  }
  return held.count
}

interface ListRequest<Page> {
  /** What the list is of. Null while nothing is to be asked. */
  key: string | null
  /** A change reads the list anew. */
  version?: unknown
  read: (cursor: string | undefined, signal?: AbortSignal) => Promise<Page>
  /** Empty after the last page. */
  cursorOf: (page: Page) => string
}

export interface PagedList<Page> {
  status: ReadStatus
  pages: readonly Page[]
  hasMore: boolean
  loadingMore: boolean
  moreFailed: boolean
  loadMore: () => void
  reload: () => void
}

interface HeldPages<Page> {
  key: string
  status: ReadStatus
  pages: readonly Page[]
  loadingMore: boolean
  moreFailed: boolean
}

/** Reads a list page by page. */
export function usePages<Page>({ key, version, read, cursorOf }: ListRequest<Page>): PagedList<Page> {
  const [held, setHeld] = useState<HeldPages<Page>>()
  const [attempt, setAttempt] = useState(0)
  const day = useOfficialDay()
  const latest = useRef({ read, cursorOf })
  useEffect(() => void (latest.current = { read, cursorOf }))
  /** The first page that further ones continue. */
  const generation = useRef(0)
  const isAskingMore = useRef(false)

  useEffect(() => {
    if (key === null) return undefined
    const own = ++generation.current
    isAskingMore.current = false
    const settle = (answer: Pick<HeldPages<Page>, 'status'> & { pages?: readonly Page[] }) => {
      if (own !== generation.current) return
      setHeld((before) => ({
        pages: before?.key === key ? before.pages : [],
        ...answer,
        key,
        loadingMore: false,
        moreFailed: false,
      }))
    }
    return readThroughOutage(
      (signal) => latest.current.read(undefined, signal),
      (page) => {
        settle({ status: 'ready', pages: [page] })
        if (own !== generation.current) return
        // A page that was asked for meanwhile continues the earlier list, and would leave a gap in this one.
        generation.current++
        isAskingMore.current = false
      },
      (failure) => {
        log.warn('A list could not be read.', failure)
        settle({ status: 'error' })
      },
    )
  }, [key, attempt, version, day])

  const current = held?.key === key ? held : undefined
  const last = current?.pages.at(-1)
  const cursor = last ? cursorOf(last) : ''

  const loadMore = useCallback(() => {
    if (!cursor || isAskingMore.current) return
    isAskingMore.current = true
    const own = generation.current
    const settle = (change: (list: HeldPages<Page>) => Partial<HeldPages<Page>>) => {
      if (own !== generation.current) return
      isAskingMore.current = false
      setHeld((list) => list && { ...list, loadingMore: false, ...change(list) })
    }
    setHeld((list) => list && { ...list, loadingMore: true, moreFailed: false })
    latest.current.read(cursor).then(
      (page) => settle(({ pages }) => ({ pages: [...pages, page] })),
      (failure: unknown) => {
        log.warn('A further page could not be read.', failure)
        settle(() => ({ moreFailed: true }))
      },
    )
  }, [cursor])

  const reload = useCallback(() => {
    setHeld((before) => before && { ...before, status: 'loading' })
    setAttempt((count) => count + 1)
  }, [])
  return {
    status: current?.status ?? 'loading',
    pages: current?.pages ?? [],
    hasMore: cursor !== '',
    loadingMore: current?.loadingMore ?? false,
    moreFailed: current?.moreFailed ?? false,
    loadMore,
    reload,
  }
}
