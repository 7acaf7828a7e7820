// What the workbench knows of the gallery. The page's first script holds this file, so it imports nothing of the scripts.
import { create } from 'zustand'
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
