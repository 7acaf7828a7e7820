/*
 * Takes pictures that are dropped, pasted or chosen, and passes them all through `accept`, which
 * sorts them, sets the notice and calls `onFiles`. Drops arrive through handlers on the root
 * element. Pastes arrive at the document, where each enabled zone listens, so the shared list
 * `zones` decides which single one of them reacts.
 */
import { useEffect, useEffectEvent, useRef, useState, type DragEvent, type RefObject } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { chooseFiles } from '#app/platform/chooseFiles.ts'
import { listen } from '#packages/core/lifetime/listen.ts'

interface ImageDropOptions {
  enabled: boolean
  onFiles: (files: File[]) => void
}

/** The root elements of all zones of the page, the latest last. It takes what is pasted outside of all of them. */
const zones: RefObject<HTMLElement | null>[] = []

const IMAGES = 'image/png,image/jpeg,image/webp'
const EDITABLE = 'input, textarea, select, [contenteditable]'
/**
 * Tested against both the type and the file name, so that a file with an empty type is still
 * recognised by its ending.
 */
const HEIC = /^image\/hei[cf]|\.hei[cf]$/i

/** Lets the user drop, paste or `choose` pictures. The element takes `rootProps`, and shows `notice` and that files hover over it. */
export function useImageDrop<Root extends HTMLElement>({ enabled, onFiles }: ImageDropOptions) {
  const { t } = useI18n()
  const ref = useRef<Root>(null)
  /** Entering a child comes before leaving its parent. */
  const depth = useRef(0)
  const [dragging, setDragging] = useState(false)
  const [notice, setNotice] = useState<string | null>(null)

  function accept(files: readonly File[]): void {
    if (files.length === 0) return
    const heic = files.filter(({ type, name }) => HEIC.test(type) || HEIC.test(name))
    // HEIC files also have an image type, so they must be taken out here.
    const images = files.filter((file) => file.type.startsWith('image/') && !heic.includes(file))
    const ignored = files.length - images.length - heic.length
    // One notice is shown at a time, and HEIC goes first. Two PNGs and a text file give the notice
    // for one ignored file, and both PNGs still go on.
    if (heic.length > 0) setNotice(t('holdingDay.drop.heic'))
    else if (images.length === 0) setNotice(t('holdingDay.drop.imagesOnly'))
    else setNotice(ignored > 0 ? t('holdingDay.drop.ignored', { n: ignored }) : null)
    if (images.length > 0) onFiles(images)
  }

  // An effect event sees the latest `onFiles` and `t`, though the listener is only renewed when
  // `enabled` changes.
  const takePaste = useEffectEvent((event: ClipboardEvent) => {
    const target = event.target instanceof Element ? event.target : document.body
    // Pastes into fields stay with the field, and a zone that doesn't own the target leaves the
    // event to the others.
    if (event.defaultPrevented || target.closest(EDITABLE) || ownerOf(target) !== ref) return
    const files = [...(event.clipboardData?.files ?? [])]
    if (files.length === 0) return
    event.preventDefault()
    accept(files)
  })

  useEffect(() => {
    if (!enabled) return undefined
    zones.push(ref)
    const release = listen(document, 'paste', (event) => takePaste(event))
    return () => {
      release()
      zones.splice(zones.indexOf(ref), 1)
    }
  }, [enabled])

  // During a drag the files themselves can't be read yet, only the kinds of data. Dragged text is
  // ignored.
  const isForZone = (event: DragEvent) => enabled && event.dataTransfer.types.includes('Files')
  function setDepth(value: number): void {
    depth.current = value
    setDragging(value > 0)
  }
  function onDragEnter(event: DragEvent): void {
    if (!isForZone(event)) return
    event.preventDefault()
    // Moving from the root into a child counts 1, 2, 1, so `dragging` doesn't flicker.
    setDepth(depth.current + 1)
  }
  function onDragOver(event: DragEvent): void {
    if (!isForZone(event)) return
    // Without this the browser doesn't allow a drop here.
    event.preventDefault()
    event.dataTransfer.dropEffect = 'copy'
  }
  function onDragLeave(event: DragEvent): void {
    if (isForZone(event)) setDepth(Math.max(0, depth.current - 1))
  }
  function onDrop(event: DragEvent): void {
    if (!isForZone(event)) return
    // No leave event follows a drop, so the count has to be set back here.
    setDepth(0)
    if (event.isDefaultPrevented()) return
    event.preventDefault()
    event.stopPropagation()
    accept([...event.dataTransfer.files])
  }
  const rootProps = { ref, onDragEnter, onDragOver, onDragLeave, onDrop }
  return { dragging, notice, accept, choose: () => chooseFiles({ accept: IMAGES, multiple: true }, accept), rootProps }
}

/** The zone around the target. */
function ownerOf(target: Element): RefObject<HTMLElement | null> | undefined {
  // If several zones contain the target, the one registered last wins. The result is undefined
  // only if no zone is registered.
  return zones.findLast(({ current }) => current?.contains(target)) ?? zones.at(-1)
}
