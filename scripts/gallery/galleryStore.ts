// What the workbench knows of the gallery. The page's first script holds this file, so it imports nothing of the scripts.
import { create } from 'zustand'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

export type GalleryTab = 'templates' | 'myCustom' | 'community' | 'favorites' | 'shared' | 'published'

interface GalleryRequest {
  initialTab?: GalleryTab
  /** A community script whose detail opens at once. */
  scriptId?: string
}

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    'open-script-gallery': GalleryRequest | undefined
  }
}

export const useGalleryStore = create(() => ({ request: null as GalleryRequest | null }))
onStartFresh(closeScriptGallery)

export function openScriptGallery(request: GalleryRequest = {}): void {
  useGalleryStore.setState({ request })
}

export function closeScriptGallery(): void {
  useGalleryStore.setState({ request: null })
}

let holders = 0

/** While something is sent that can't be taken back, closing the gallery would look like taking it back. */
export function holdGalleryOpen(): Release {
  holders++
  return () => {
    holders--
  }
}

export function mayCloseGallery(): boolean {
  return holders === 0
}
