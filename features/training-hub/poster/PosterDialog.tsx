/*
 * Shows the result of a question as a poster that can be saved or copied. Three hooks form a
 * chain: the first reads the data, the second turns it into a model together with the avatar,
 * invite link and instrument name, and the third draws the model on a canvas and makes a PNG of
 * it. Each step waits for the one before. A shared attempt counter starts the chain again, after a
 * failure or once the name has changed. The preview, the download and the copy all use the same
 * PNG.
 */
import { useEffect, useMemo, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { drawQrCanvas } from '#app/kit/markup/drawQrCode.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { saveFile } from '#app/platform/saveFile.ts'
import { useAffiliateAccess } from '#features/account/affiliate.ts'
import { promptBoardName } from '#features/training-hub/profile/boardNamePrompt.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { delay } from '#packages/core/lifetime/abort.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { buildInviteLink } from '#services/links/siteLinks.ts'
import { buildPosterModel, type PosterModel } from './buildPosterModel.ts'
import { drawPoster } from './drawPoster.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'
import { loadPosterData, type PosterData } from './posterData.ts'
import './PosterDialog.css'

/**
 * The longest wait for the avatar, after which the poster is drawn without it.
 */
const PICTURE_TIMEOUT_MS = 8000
const log = createLogger('Poster')

type Loaded = { status: 'loading' | 'error' } | { status: 'ready'; data: PosterData }

/** The result of a question as a picture to save or to copy. */
export function PosterDialog({ sessionId, onClose }: { sessionId: string; onClose: () => void }) {
  const { t } = useI18n()
  const [attempt, setAttempt] = useState(0)
  const loaded = usePosterData(sessionId, attempt)
  const model = usePosterModel(loaded.status === 'ready' ? loaded.data : null)
  const picture = usePicture(model, attempt)
  const text = (name: string) => t(`drillShareUi.poster.${name}`)
  // Reading and drawing can fail separately; both lead to the same message and retry button.
  const hasFailed = loaded.status === 'error' || picture === 'failed'
  const drawn = picture && picture !== 'failed' ? picture : null
  // A new name has to appear in the picture, so the data is read again. Closing the prompt without
  // a name changes nothing.
  const setName = async () => {
    if (await promptBoardName()) setAttempt((count) => count + 1)
  }
  return (
    <TitledDialog open onOpenChange={onClose} title={text('title')} size="sm">
      <DialogBody>
        <p className="sr-only">{text('description')}</p>
        {loaded.status === 'ready' && (
          <p className="drill-poster__hint">
            {!loaded.data.name && `${text('noNameHint')} `}
            <Button size="sm" onClick={() => void setName()}>
              {loaded.data.name ? t('drillUi.name.titleEdit') : text('setName')}
            </Button>
          </p>
        )}
        <div className="drill-poster" aria-busy={!drawn && !hasFailed}>
          {drawn && <img src={drawn.address} alt={text('preview')} />}
          {hasFailed ? (
            <p role="alert">
              {text('failed')}{' '}
              <Button onClick={() => setAttempt(attempt + 1)}>{t('drillSessionUi.aiEvalRetry')}</Button>
            </p>
          ) : (
            !drawn && <p role="status">{t('drillShareUi.common.loading')}</p>
          )}
        </div>
      </DialogBody>
      <DialogFooter>
        <Button disabled={!drawn} onClick={() => void copyPoster(drawn!.file, text)}>
          {text('copyImage')}
        </Button>
        <Button variant="primary" disabled={!drawn} onClick={() => savePoster(drawn!.file, text)}>
          {text('download')}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}

function usePosterData(sessionId: string, attempt: number): Loaded {
  const [answer, setAnswer] = useState<{ run: string; loaded: Loaded }>()
  // Names one read, such as "abc:1" for the second attempt at session "abc". The answer is stored
  // with it.
  const run = `${sessionId}:${attempt}`
  useEffect(() => {
    const settle = (loaded: Loaded) => setAnswer({ run, loaded })
    // What this returns serves as the effect's cleanup when the session or the attempt changes.
    return readThroughOutage(
      (signal) => loadPosterData(sessionId, signal),
      (data) => settle({ status: 'ready', data }),
      (failure) => {
        log.warn('The data of a poster could not be read.', failure)
        settle({ status: 'error' })
      },
    )
  }, [sessionId, run])
  // An answer of another run counts as loading within the same render, so an old poster never
  // stands under a new session.
  return answer?.run === run ? answer.loaded : { status: 'loading' }
}

function usePosterModel(data: PosterData | null): PosterModel | null {
  const { t } = useI18n()
  const avatar = useAuthStore((state) => state.user?.avatar)
  const access = useAffiliateAccess()
  const { titleOf } = useInstrumentNames()
  const { title = '', subtitle = '' } = data ? titleOf(data.symbol) : {}
  // As a text, since the names of other instruments must not draw the poster anew.
  const instrumentTitle = `${title} ${subtitle}`.trim()
  // Holds the poster back until it is known whether there is an invite code, since the code is
  // part of the QR link. In states other than loading and ready, the link is built with an empty
  // code.
  const isWaiting = access.state === 'loading'
  const qrUrl = buildInviteLink(access.state === 'ready' ? access.inviteCode : '')
  return useMemo(() => {
    if (!data || isWaiting) return null
    const zone = marketTimeZone({ market: byEdition({ cn: 'SH', global: 'US' }) })
    // Keeps what stands before the first space of the formatted time, which is the date.
    const dayOf = (timeMs: number) => formatDateTimeInZone(timeMs, zone).split(' ')[0]!
    return buildPosterModel(data, { avatar: avatar || null, qrUrl, instrumentTitle, dayOf, t })
  }, [data, isWaiting, avatar, qrUrl, instrumentTitle, t])
}

interface Picture {
  file: Blob
  address: string
}

/**
 * The drawn poster, twice as large as it is meant to be seen. Browsers scale a picture of that size down smoothly, and a
 * canvas they do not; on a phone, a picture can also be held to save it. Undefined until it is drawn.
 */
function usePicture(model: PosterModel | null, attempt: number): Picture | 'failed' | undefined {
  // Kept with its model, so that a picture can be told from one drawn for an earlier model.
  const [drawn, setDrawn] = useState<{ model: PosterModel; picture: Picture | 'failed' }>()
  useEffect(() => {
    if (!model) return undefined
    let isCurrent = true
    let address = ''
    const draw = async () => {
      const family = getComputedStyle(document.body).fontFamily || 'sans-serif'
      const avatar = model.avatar ? await loadPicture(model.avatar) : null
      // A canvas doesn't wait for fonts, and would draw with another one.
      await Promise.all([400, 600].map((weight) => document.fonts.load(`${weight} 20px ${family}`)))
      // The avatar and the fonts may arrive after the model has changed or the dialog has closed,
      // and drawing would then be wasted.
      if (!isCurrent) return
      const canvas = document.createElement('canvas')
      drawPoster(canvas, model, { avatar, qrCode: drawQrCanvas(model.qrUrl) }, family)
      const file = await toPicture(canvas)
      // Checked again before the address is made. The cleanup has already run by then, so nothing
      // would revoke an address created now.
      if (!isCurrent) return
      address = URL.createObjectURL(file)
      setDrawn({ model, picture: { file, address } })
    }
    draw().catch((failure: unknown) => {
      log.warn('A poster could not be drawn.', failure)
      if (isCurrent) setDrawn({ model, picture: 'failed' })
    })
    // Stops a drawing still under way and frees the picture's memory. Before an address exists
    // this revokes an empty string, which does nothing.
    return () => {
      isCurrent = false
      URL.revokeObjectURL(address)
    }
  }, [model, attempt])
  // While a new model is being drawn, the old picture is withheld, which also disables saving and
  // copying.
  return drawn?.model === model ? drawn?.picture : undefined
}

/** Read in a way that leaves the canvas free to be saved. A picture that does not come is left out. */
async function loadPicture(address: string): Promise<HTMLImageElement | null> {
  const picture = new Image()
  // Has to be set before the source, because setting the source starts the load.
  picture.crossOrigin = 'anonymous'
  picture.src = address
  const loading = picture.decode().then(
    () => picture,
    () => null,
  )
  // Neither side rejects: a failed load and the timeout both give null, so the avatar can't make
  // the poster fail.
  return Promise.race([loading, delay(PICTURE_TIMEOUT_MS).then(() => null)])
}

function toPicture(canvas: HTMLCanvasElement): Promise<Blob> {
  // The browser hands over null when it can't encode the canvas. Rejecting then lets the drawing
  // end as "failed".
  return new Promise((resolve, reject) => {
    canvas.toBlob((blob) => (blob ? resolve(blob) : reject(new Error('The canvas gave no picture.'))), 'image/png')
  })
}

function savePoster(file: Blob, text: (name: string) => string): void {
  // The time in the name keeps posters saved one after another apart.
  saveFile(file, `kestrune-poster-${Date.now()}.png`)
  queuedToast.success(text('saved'))
}

async function copyPoster(file: Blob, text: (name: string) => string): Promise<void> {
  // Builds a new clipboard item at each call, so the write can be repeated.
  const write = () => navigator.clipboard.write([new ClipboardItem({ 'image/png': file })])
  try {
    // Only a refusal is tried again, and only once. A second refusal, like any other failure, ends
    // in the warning below.
    await write().catch((failure: unknown) => {
      // In Safari, the script editor's package begins a write of its own at each click, which cancels this one.
      if (failure instanceof DOMException && failure.name === 'NotAllowedError') return write()
      throw failure
    })
    queuedToast.success(text('imageCopied'))
  } catch {
    queuedToast.warning(text('imageCopyFailed'))
  }
}
