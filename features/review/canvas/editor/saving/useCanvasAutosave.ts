import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { unsavedContentRegistry } from '#services/updates/unsavedContentRegistry.ts'
import { onUserNamespaceChange } from '#state/persistence/PersistenceManager.ts'
import { CanvasDocument } from './CanvasDocument.ts'

/**
 * Each canvas that has been in the editor. It keeps its document, since a toast may still offer to take an edit of it
 * back. All are stopped when the user changes.
 */
const documents = new Map<string, CanvasDocument>()
/** For each of them, ends its entry in the registry of unsaved work. */
const registrations = new Map<CanvasDocument, Release>()
onUserNamespaceChange(forgetAll)
onStartFresh(forgetAll)

/** A canvas in the editor: its draft, and how it is saved. */
export function useCanvasAutosave(canvasId: string) {
  const [document] = useState(() => openDocument(canvasId))
  const state = useStore(document.store)
  useEffect(() => {
    const release = listen(window.document, 'visibilitychange', () => {
      if (window.document.hidden) void document.save({ isLeaving: true })
    })
    return () => {
      release()
      // What can't be saved now is tried again by the document itself.
      void document.save()
    }
  }, [canvasId, document])
  const [commands] = useState(() => ({
    edit: document.edit.bind(document),
    save: document.save.bind(document),
    resolve: document.resolve.bind(document),
    lastFailure: document.lastFailure.bind(document),
    reload: document.load.bind(document),
    refresh: document.refresh.bind(document),
  }))
  return { ...state, ...commands }
}

export function openDocument(canvasId: string): CanvasDocument {
  const document = documents.get(canvasId) ?? createDocument(canvasId)
  void document.open()
  return document
}

function createDocument(canvasId: string): CanvasDocument {
  const document = new CanvasDocument(canvasId)
  documents.set(canvasId, document)
  const reason = reasonOf(canvasId)
  const release = document.store.subscribe(({ draft }) => {
    if (!document.isUnsaved) return unsavedContentRegistry.unregister(reason)
    unsavedContentRegistry.register(reason, t('aiCanvasEdit.page.unsaved', { name: draft?.name ?? '' }), {
      discard: () => document.discard(),
      async save() {
        if (!(await document.save())) throw new Error(t('aiCanvasEdit.page.saveFailed'))
      },
    })
  })
  registrations.set(document, () => {
    release()
    unsavedContentRegistry.unregister(reason)
  })
  return document
}

function reasonOf(canvasId: string): string {
  return `canvas:${canvasId}`
}

/** For whoever reads canvases from the service: the editor may have closed a moment ago. */
export async function whenCanvasesSaved(): Promise<void> {
  await Promise.all([...documents.values()].map((document) => document.whenSaved()))
}

function forgetAll(): void {
  for (const document of documents.values()) document.stop()
  // A save that fails after the change of user would register the work again, and nobody could save it.
  for (const release of registrations.values()) release()
  documents.clear()
  registrations.clear()
}
