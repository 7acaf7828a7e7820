import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { listen } from '#packages/core/lifetime/listen.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { onUserNamespaceChange } from '#state/persistence/PersistenceManager.ts'
import { CanvasDocument } from './CanvasDocument.ts'

/** Those in the editor, and those that have left it with something to save. */
const documents = new Map<string, CanvasDocument>()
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
      void closeDocument(canvasId, document)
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

function openDocument(canvasId: string): CanvasDocument {
  const known = documents.get(canvasId)
  if (known?.isUnsaved) return known
  const document = new CanvasDocument(canvasId)
  documents.set(canvasId, document)
  void document.load()
  return document
}

/** The last edits are saved. Those that can't be stay here, where the editor finds them again. */
async function closeDocument(canvasId: string, document: CanvasDocument): Promise<void> {
  await document.save()
  if (!document.isUnsaved && documents.get(canvasId) === document) documents.delete(canvasId)
}

function forgetAll(): void {
  for (const document of documents.values()) document.stop()
  documents.clear()
}
