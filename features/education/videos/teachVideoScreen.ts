// The part of the teaching videos that comes with the workbench: what there is to see, and how it opens.
import { create } from 'zustand'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { hasEditionFeature } from '#packages/core/markets/edition.ts'
import { fieldsOf, isOneOf } from '#packages/core/records/readFields.ts'
import { eventBus } from '#services/events/pageEvents.ts'

/**
 * The one list behind both the type and the checks at run time. A new entry also needs a film in
 * VIDEO_OF_CATEGORY, whose Record type will not compile without it.
 */
const CATEGORIES = ['strategy', 'agent', 'indicators', 'stock-picker', 'replay'] as const
export type TeachVideoCategory = (typeof CATEGORIES)[number]

export interface TeachVideoRequest {
  category?: TeachVideoCategory
  /** Plays the category's film at once. */
  autoPlay?: boolean
}

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    'open-teach-video-modal': TeachVideoRequest | undefined
  }
}

/** Null while the dialog is closed. */
export const useTeachVideoRequest = create<{ request: TeachVideoRequest | null }>(() => ({ request: null }))

// The function is hoisted, so it can be handed over ahead of its declaration. The store it writes
// to is a const, and has to stand above this line in case the callback runs early.
onStartFresh(closeTeachVideos)

export function teachVideoCategoryState(category: TeachVideoCategory): 'ready' | 'empty' {
  return hasEditionFeature('teach-video') && CATEGORIES.includes(category) ? 'ready' : 'empty'
}

export function hasTeachVideos(): boolean {
  return CATEGORIES.some((category) => teachVideoCategoryState(category) !== 'empty')
}

/**
 * Takes an unknown payload, so each field is checked. A category outside CATEGORIES is left out,
 * and autoPlay counts only as a literal true: { category: 'other', autoPlay: 1 } becomes {
 * autoPlay: false }.
 */
export function openTeachVideos(payload?: unknown): void {
  if (!hasTeachVideos()) return
  const { category, autoPlay } = fieldsOf(payload)
  useTeachVideoRequest.setState({
    request: { ...(isOneOf(category, CATEGORIES) && { category }), autoPlay: autoPlay === true },
  })
}

export function closeTeachVideos(): void {
  useTeachVideoRequest.setState({ request: null })
}

/**
 * Emits the page event and leaves the store alone, so the check in openTeachVideos is not made
 * here.
 */
export function playTeachVideo(category: TeachVideoCategory): void {
  eventBus.emit('open-teach-video-modal', { category, autoPlay: true })
}
