/*
 * Shows one picture of a question as a link to its full size, with a spinner while its address is
 * fetched and a retry button when it can't be had. The hook useImageAddress turns an object key
 * into an address that expires, and keeps recent ones in a map shared by all mounted pictures. The
 * image's load and error events feed back into the hook, which decides between one more fetch and
 * giving up. A click on an outdated address fetches a new one before opening it.
 */
import { ImageOff, RotateCw, X } from 'lucide-react'
import { useEffect, useRef, useState, type MouseEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { Spinner } from '#app/kit/status/Spinner.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { Attachment } from '#packages/core/agent/TurnRequest.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { captureAccountScope, isAccountScopeCurrent } from '#services/auth/accountScope.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { resolveImageUrl } from './resolveImageUrl.ts'
import './images.css'

/** An address lasts ten minutes. */
const FRESH_MS = 8 * MINUTE_MS
const MAX_ADDRESSES = 50

interface ImageAttachmentProps {
  attachment: Attachment
  /** Its position among the question's pictures, from 0. */
  index: number
  onRemove?: (() => void) | undefined
  disabled?: boolean
  /** As small as a line of text, with the file's name. */
  compact?: boolean
  name?: string | undefined
}

export function ImageAttachment(props: ImageAttachmentProps) {
  const { attachment, index, onRemove, disabled, compact = false, name = nameOf(attachment.objectKey) } = props
  const { t } = useI18n()
  const { address, isUnavailable, noteLoaded, noteFailed, retry, renew } = useImageAddress(attachment.objectKey)
  const position = { index: index + 1 }
  const open = (event: MouseEvent) => {
    // With a fresh address the browser follows the link by itself. Otherwise the click is held
    // back, because the href may have expired since the picture was loaded.
    if (!address || isFresh(address)) return
    event.preventDefault()
    // A failed renewal yields undefined and opens nothing; the hook then marks the picture as
    // unavailable.
    void renew().then((url) => url && window.open(url, '_blank', 'noopener,noreferrer'))
  }
  return (
    <span className={classNames('agent-image', compact && 'agent-image--compact')}>
      {isUnavailable ? (
        <span className="agent-image__state" role="alert">
          <Icon icon={ImageOff} size="sm" />
          {t('chartAgent.images.unavailable')}
          <IconButton
            size="xs"
            icon={<Icon icon={RotateCw} size="sm" />}
            aria-label={t('agentCards.error.action.retry')}
            onClick={retry}
          />
        </span>
      ) : address ? (
        <a
          href={address.url}
          target="_blank"
          rel="noopener noreferrer"
          aria-label={
            compact ? `${t('chartAgent.images.view', position)}: ${name}` : t('chartAgent.images.view', position)
          }
          onClick={open}
        >
          <img
            src={address.url}
            alt={t('chartAgent.images.alt', position)}
            referrerPolicy="no-referrer"
            onLoad={noteLoaded}
            onError={noteFailed}
          />
          {compact && <ImageName name={name} />}
        </a>
      ) : (
        <span className="agent-image__state" role="status" aria-label={t('chartAgent.images.loading')}>
          <Spinner size="sm" decorative />
        </span>
      )}
      {onRemove && <RemoveButton index={index} disabled={disabled} onClick={onRemove} />}
    </span>
  )
}

export function ImageName({ name }: { name: string }) {
  return (
    <Tooltip content={name}>
      <span className="agent-image__name">{name}</span>
    </Tooltip>
  )
}

export function RemoveButton(props: { index: number; disabled?: boolean | undefined; onClick: () => void }) {
  const { t } = useI18n()
  const { index, disabled, onClick } = props
  return (
    <IconButton
      size="xs"
      icon={<Icon icon={X} size="sm" />}
      aria-label={t('chartAgent.images.remove', { index: index + 1 })}
      disabled={disabled}
      onClick={onClick}
    />
  )
}

interface Address {
  url: string
  fetchedAt: number
}

/** Of the pictures that this page has shown. A question is shown anew when its answer is complete, and must not blink. */
const lastAddresses = new LruMap<string, Address>(MAX_ADDRESSES)

/** Addresses of private pictures run out. One that fails to load is asked for anew, once. */
function useImageAddress(objectKey: string) {
  const userId = useAuthStore((state) => state.user?.id)
  const [attempt, setAttempt] = useState(0)
  // Names one fetch: this user, this picture, this try. A change in any part makes the stored
  // answer stale, so raising attempt from 0 to 1 is all it takes to fetch again, and one user's
  // cached address is not found under another's id.
  const key = JSON.stringify([userId, objectKey, attempt])
  // Reading the map while the state is first set up gives a remounted picture its address on the
  // first render, without a spinner in between.
  const [answer, setAnswer] = useState<{ key: string; address: Address | undefined } | undefined>(() => {
    const address = lastAddresses.get(key)
    return address && isFresh(address) ? { key, address } : undefined
  })
  // True from the first load error until a picture loads or the user retries. It is a ref because
  // changing it needs no render.
  const hasFailed = useRef(false)

  const fetchAddress = async (signal?: AbortSignal): Promise<string | undefined> => {
    const account = captureAccountScope()
    // An answer counts only if it was not aborted and the account that asked is still the current
    // one. Anything else is dropped before it reaches the map or the state.
    const counts = () => !signal?.aborted && account !== undefined && isAccountScopeCurrent(account)
    const url = await resolveImageUrl(objectKey, signal).catch(() => undefined)
    if (!counts()) return undefined
    const address = url === undefined ? undefined : { url, fetchedAt: Date.now() }
    if (address) lastAddresses.set(key, address)
    // Stored under the key of the render that asked. If the key has changed meanwhile, isAnswered
    // stays false and this answer is not shown.
    setAnswer({ key, address })
    return url
  }
  const fetchNow = useRef(fetchAddress)
  // Runs after each render and is declared before the fetching effect, so that one finds the
  // newest closure without listing it as a dependency. Listed there, it would abort and restart
  // the fetch on every render.
  useEffect(() => {
    fetchNow.current = fetchAddress
  })
  const isAnswered = answer?.key === key
  useEffect(() => {
    if (isAnswered) return undefined
    const abort = new AbortController()
    void fetchNow.current(abort.signal)
    return () => abort.abort()
  }, [key, isAnswered])
  return {
    address: isAnswered ? answer.address : undefined,
    isUnavailable: isAnswered && answer.address === undefined,
    // Leaves attempt as it is, so the current picture stays in place until the new address
    // replaces it under the same key.
    renew: () => fetchAddress(),
    noteLoaded: () => void (hasFailed.current = false),
    noteFailed: () => {
      // The second error without a load in between ends the tries; an answer without an address is
      // what shows as unavailable. Otherwise a broken picture would be fetched for ever.
      if (hasFailed.current) return setAnswer({ key, address: undefined })
      hasFailed.current = true
      setAttempt((count) => count + 1)
    },
    retry: () => {
      hasFailed.current = false
      setAttempt((count) => count + 1)
    },
  }
}

function isFresh({ fetchedAt }: Address): boolean {
  // Fetched at 12:00:00, an address is fresh until just before 12:08:00, which leaves two of its
  // ten minutes for loading or opening it.
  return Date.now() - fetchedAt < FRESH_MS
}

/** What is known of a picture whose file was chosen on another page: its format. */
function nameOf(objectKey: string): string {
  // Takes what follows the last dot: "a/b.webp" gives "image.webp", and a key that ends in a dot
  // gives "image.png". The pattern also matches nothing at all, so exec does not return null here.
  return `image.${/[^.]*$/.exec(objectKey)![0] || 'png'}`
}
