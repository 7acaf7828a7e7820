import { useStore } from 'zustand'
import type { ImageUploads } from './ImageUploads.ts'

/** The pictures of the question in the composer that are not attached yet. */
export function useImageAttachments(uploads: ImageUploads) {
  const { pending, names, error } = useStore(uploads.store)
  return {
    pending,
    names,
    error,
    blocked: pending.length > 0,
    add: (files: readonly File[]) => uploads.add(files),
    removePending: (id: string) => uploads.removePending(id),
  }
}
