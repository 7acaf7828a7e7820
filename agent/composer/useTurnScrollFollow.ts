import { useCallback, useEffect, useLayoutEffect, useRef } from 'react'
import { clamp } from '#packages/core/math/clamp.ts'

/** From "turn", the top of the answer stays at the top of the list. From "bottom", the end of the list stays in view. */
type FollowMode = 'off' | 'turn' | 'bottom'

interface FollowState {
  mode: FollowMode
  /** A turn that has just been completed. The list shows it once, and then rests. */
  completedTurnId: string | undefined
  /** Where the follow itself has scrolled to, so that its own scrolling isn't taken for the reader's. */
  ownOffset: number | undefined
}

/** CSS px from the end within which a reader is taken to follow the answer. */
const NEAR_END_PX = 48

interface FollowedContent {
  conversationKey: string
  /** Where the reader had scrolled to in a conversation. */
  readPosition: (conversationKey: string) => number
  savePosition: (conversationKey: string, offset: number) => void
  /** Whatever changes the height of the list: the turns, the live one, its progress and its text. */
  content: readonly unknown[]
}

/** Keeps the answer that is being written in view, until the reader scrolls away from it. */
export function useTurnScrollFollow({ conversationKey, readPosition, savePosition, content }: FollowedContent) {
  const listRef = useRef<HTMLDivElement>(null)
  const follow = useRef<FollowState>({ mode: 'off', completedTurnId: undefined, ownOffset: undefined })

  useLayoutEffect(() => {
    follow.current = { mode: 'off', completedTurnId: undefined, ownOffset: undefined }
    if (listRef.current) listRef.current.scrollTop = readPosition(conversationKey)
  }, [conversationKey, readPosition])

  useLayoutEffect(() => {
    if (listRef.current) follow.current = followContent(listRef.current, follow.current)
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- the list itself is the dependency
  }, content)

  // A picture or a font that arrives later moves the content without a render.
  useEffect(() => {
    const list = listRef.current
    if (!list) return undefined
    const sizes = new ResizeObserver(() => (follow.current = followContent(list, follow.current)))
    sizes.observe(list)
    return () => sizes.disconnect()
  }, [])

  const onScroll = useCallback(() => {
    const list = listRef.current!
    const { scrollTop, scrollHeight, clientHeight } = list
    savePosition(conversationKey, scrollTop)
    const { ownOffset } = follow.current
    if (ownOffset !== undefined && Math.abs(scrollTop - ownOffset) <= 1) return
    const isNearEnd = scrollHeight - clientHeight - scrollTop < NEAR_END_PX
    follow.current = { ...follow.current, ownOffset: undefined, mode: isNearEnd ? 'bottom' : 'off' }
  }, [conversationKey, savePosition])

  const followTurn = useCallback(() => void (follow.current.mode = 'turn'), [])
  const markCompleted = useCallback((turnId: string) => void (follow.current.completedTurnId = turnId), [])
  return { listRef, onScroll, followTurn, markCompleted }
}

function followContent(list: HTMLElement, { mode, completedTurnId, ownOffset }: FollowState): FollowState {
  if (mode === 'off') return { mode, completedTurnId: undefined, ownOffset }
  const completed =
    completedTurnId && list.querySelector<HTMLElement>(`[data-turn-id="${CSS.escape(completedTurnId)}"]`)
  const target = completed || list.querySelector<HTMLElement>('[data-live-turn]')
  const largestOffset = list.scrollHeight - list.clientHeight
  // The list is positioned, so an offset counts from its top.
  const wanted = mode === 'turn' && target ? target.offsetTop : largestOffset
  list.scrollTop = clamp(wanted, 0, largestOffset)
  const next = { completedTurnId: undefined, ownOffset: list.scrollTop }
  return completedTurnId ? { ...next, mode: 'off' } : { ...next, mode }
}
