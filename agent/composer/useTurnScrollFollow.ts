import { useCallback, useEffect, useLayoutEffect, useRef } from 'react'
import { clamp } from '#packages/core/math/clamp.ts'

/** From "turn", the top of the answer stays at the top of the list. From "bottom", the end of the list stays in view. */
type FollowMode = 'off' | 'turn' | 'bottom'

interface FollowState {
  mode: FollowMode
  /** A turn that has just been completed. The list shows it once, and then rests. */
  completed: CompletedTurn | undefined
  /** Where the follow itself has scrolled to, so that its own scrolling isn't taken for the reader's. */
  ownOffset: number | undefined
}

interface CompletedTurn {
  id: string
  /** Where its text began in the list while it was being written. Absent when none was shown. */
  textTop: number | undefined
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
  const follow = useRef<FollowState>({ mode: 'off', completed: undefined, ownOffset: undefined })

  useLayoutEffect(() => {
    follow.current = { mode: 'off', completed: undefined, ownOffset: undefined }
    if (listRef.current) listRef.current.scrollTop = readPosition(conversationKey)
  }, [conversationKey, readPosition])

  useLayoutEffect(() => {
    if (listRef.current) follow.current = followContent(listRef.current, follow.current)
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- the list itself is the dependency
  }, content)

  // The composer takes height from the list while the user types, and a wider panel needs fewer lines.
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
  /** To be called before the completed turn takes the live one's place in the list. */
  const markCompleted = useCallback((id: string) => {
    follow.current.completed = { id, textTop: textTopOf(listRef.current?.querySelector('[data-live-turn]')) }
  }, [])
  return { listRef, onScroll, followTurn, markCompleted }
}

function followContent(list: HTMLElement, state: FollowState): FollowState {
  const { mode, completed, ownOffset } = state
  const turn = completed && list.querySelector<HTMLElement>(`[data-turn-id="${CSS.escape(completed.id)}"]`)
  if (turn && isReadingText(list, turn, completed)) {
    // Its steps fold and its levels arrive, but the lines that are being read stay where they are.
    list.scrollTop += textTopOf(turn)! - completed.textTop!
    return { mode: 'off', completed: undefined, ownOffset: list.scrollTop }
  }
  if (mode === 'off') return { mode, completed: undefined, ownOffset }
  const target = turn ?? (mode === 'turn' ? list.querySelector<HTMLElement>('[data-live-turn]') : null)
  const largestOffset = list.scrollHeight - list.clientHeight
  // The list is positioned, so an offset counts from its top. Its own line stands in for the one above the turn.
  list.scrollTop = clamp(target ? target.offsetTop + target.clientTop : largestOffset, 0, largestOffset)
  return { mode: completed ? 'off' : mode, completed: undefined, ownOffset: list.scrollTop }
}

/** Whether the turn had shown text, and its top has reached the top of the list or left it. */
function isReadingText(list: HTMLElement, turn: HTMLElement, { textTop }: CompletedTurn): boolean {
  return textTop !== undefined && textTopOf(turn) !== undefined && list.scrollTop + 1 >= turn.offsetTop
}

function textTopOf(turn: HTMLElement | null | undefined): number | undefined {
  return turn?.querySelector<HTMLElement>('.turn__answer')?.offsetTop
}
