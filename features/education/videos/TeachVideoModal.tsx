/*
 * Shows teaching films in a dialog, as a list or as a player in its place. A request from the
 * screen's store reaches TeachVideos, which opens the modal with a film to put first and perhaps
 * to play. The modal takes built-in and fetched films as one list from useTeachVideos and
 * remembers only the id of the chosen one. Choosing a card sets that id, and the back button
 * clears it.
 */
import { ArrowLeft, Play } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { DialogBody } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { FilmPlayer } from '#app/kit/film/Film.tsx'
import { FilterChips } from '#app/kit/form/choice/Chips.tsx'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { Skeleton } from '#app/kit/status/placeholders/Skeleton.tsx'
import type { TeachVideoItem, TeachVideoType } from '#packages/core/wire/teachVideos.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'
import { closeTeachVideos, useTeachVideoRequest, type TeachVideoCategory } from './teachVideoScreen.ts'
import {
  builtinTeachVideo,
  fetchTeachVideos,
  formatVideoFileSize,
  TEACH_VIDEO_TYPE_FILTERS,
  TEACH_VIDEO_TYPE_LABEL_KEYS,
  teachVideoErrorMessage,
  VIDEO_OF_CATEGORY,
} from './teachVideos.ts'
import './TeachVideoModal.css'

/**
 * Placeholders fill the list up to this number while it loads: with two films already shown, four
 * are added.
 */
const TEACH_VIDEO_SKELETON_COUNT = 6

/** The workbench's row. A request that comes while the dialog is open starts it anew. */
export function TeachVideos({ open }: { open: boolean }) {
  // The category is the dialog's key. When it changes, React mounts the dialog afresh, so the
  // initial state is read again; without the key, a new first film would move up in the list but
  // not start to play.
  const request = useTeachVideoRequest((state) => state.request)
  return (
    <TeachVideoModal
      key={request?.category}
      open={open}
      initialCategory={request?.category}
      autoPlay={request?.autoPlay}
      onClose={closeTeachVideos}
    />
  )
}

interface TeachVideoModalProps {
  open: boolean
  /** Its film stands first. */
  initialCategory?: TeachVideoCategory | undefined
  /** Plays that film at once. */
  autoPlay?: boolean | undefined
  onClose: () => void
}

/** A list of films, of which one at a time plays in the list's place. */
export function TeachVideoModal({ open, initialCategory, autoPlay = false, onClose }: TeachVideoModalProps) {
  const { t } = useI18n()
  // Stays undefined without a category, and the list then keeps its own order.
  const firstId = initialCategory && VIDEO_OF_CATEGORY[initialCategory]
  const { videos, isLoading, failure, retry } = useTeachVideos(firstId)
  // Read on mount only; later changes of the props do not alter the choice.
  const [chosenId, setChosenId] = useState(autoPlay ? firstId : undefined)
  // Looked up in the current list on each render. A film asked for before it has arrived shows the
  // list first, and starts once a reply brings it.
  const playing = videos.find(({ id }) => id === chosenId)
  return (
    <TitledDialog
      open={open}
      onOpenChange={onClose}
      title={playing?.title ?? t('chrome.lazyFallbacks.teachVideo')}
      size="lg"
      className="teach-videos"
    >
      <DialogBody>
        {playing ? (
          <>
            <FilmPlayer src={playing.videoUrl} poster={playing.coverUrl} label={playing.title} />
            {playing.description && <p>{playing.description}</p>}
            <Button variant="ghost" icon={<Icon icon={ArrowLeft} />} onClick={() => setChosenId(undefined)}>
              {t('panelExtras.teachVideo.all')}
            </Button>
          </>
        ) : (
          <VideoList videos={videos} isLoading={isLoading} onPlay={({ id }) => setChosenId(id)} />
        )}
        {failure && !playing && (
          <InlineNotice>
            {failure}{' '}
            <Button size="sm" onClick={retry}>
              {t('miscUi.feedback.retry')}
            </Button>
          </InlineNotice>
        )}
      </DialogBody>
    </TitledDialog>
  )
}

/** The films of the page are there at once, and stay when the list of the service fails. */
function useTeachVideos(firstId: string | undefined) {
  const { t, locale } = useI18n()
  // Its value is not shown anywhere; counting up makes the effect run again.
  const [attempt, setAttempt] = useState(0)
  // Remembers the language it was fetched for, so a reply in the previous one is ignored after a
  // switch. The reason is wrapped in an object so that even an undefined reason counts as a
  // failure.
  const [reply, setReply] = useState<{ locale: string; videos?: TeachVideoItem[]; error?: { reason: unknown } }>()
  // The titles come in the language that was asked for.
  const { videos: listed = [], error } = reply?.locale === locale ? reply : {}
  // What readThroughOutage returns becomes the effect's cleanup, which React calls before the next
  // run and on unmount.
  useEffect(
    () =>
      readThroughOutage(
        fetchTeachVideos,
        (videos) => setReply({ locale, videos }),
        (reason) => setReply({ locale, error: { reason } }),
      ),
    [attempt, locale],
  )
  // Clearing the reply takes away the notice and brings back the loading state at once, before the
  // new request is answered.
  const retry = useCallback(() => {
    setReply(undefined)
    setAttempt((count) => count + 1)
  }, [])
  // Made anew on each render, so the titles follow the language without a request. A category that
  // has no film adds nothing.
  const builtin = ['strategy', 'agent'].flatMap((category) => builtinTeachVideo(category, t) ?? [])
  // As 1 or 0, the answer can be subtracted in the sort: the wanted film moves to the front, and
  // the others keep their order because the sort is stable.
  const isFirst = ({ id }: TeachVideoItem) => Number(id === firstId)
  return {
    videos: [...builtin, ...listed].sort((a, b) => isFirst(b) - isFirst(a)),
    isLoading: reply?.locale !== locale,
    failure: error && teachVideoErrorMessage(error.reason, t),
    retry,
  }
}

interface VideoListProps {
  videos: readonly TeachVideoItem[]
  isLoading: boolean
  onPlay: (video: TeachVideoItem) => void
}

function VideoList({ videos, isLoading, onPlay }: VideoListProps) {
  const { t } = useI18n()
  // The list unmounts while a film plays, so coming back from the player starts with all types
  // again.
  const [type, setType] = useState<TeachVideoType | 'all'>('all')
  const shown = videos.filter((video) => type === 'all' || video.type === type)
  // Looks at all films, not at the filtered ones; otherwise choosing one type would disable the
  // others.
  const hasType = (value: TeachVideoType | 'all') => value === 'all' || videos.some((video) => video.type === value)
  return (
    <>
      <FilterChips
        aria-label={t('panelExtras.teachVideo.level')}
        options={TEACH_VIDEO_TYPE_FILTERS.map(({ value, labelKey }) => ({
          value,
          label: t(labelKey),
          disabled: !hasType(value),
        }))}
        value={type}
        onChange={setType}
      />
      <div className="teach-videos__list" aria-busy={isLoading}>
        {shown.map((video) => (
          <TeachVideoCard key={video.id} item={video} onPlay={onPlay} />
        ))}
        {isLoading &&
          Array.from({ length: Math.max(0, TEACH_VIDEO_SKELETON_COUNT - shown.length) }, (_, index) => (
            <TeachVideoCardSkeleton key={index} {...(index === 0 && { label: t('miscUi.feedback.loadingPlain') })} />
          ))}
      </div>
    </>
  )
}

/** The button in the title reaches over the whole card, so that the facts around it can be read by themselves. */
export function TeachVideoCard({ item, onPlay }: { item: TeachVideoItem } & Pick<VideoListProps, 'onPlay'>) {
  const { t } = useI18n()
  const { title, type, videoUrl, coverUrl, description, fileSize, durationSec } = item
  // An address of nothing but spaces counts as missing. Such a card has a plain title without a
  // button and says that the film is being prepared.
  const isPlayable = videoUrl.trim() !== ''
  // Unknown facts come as empty strings and are filtered out before joining, so no separator is
  // left hanging.
  const facts = [t(TEACH_VIDEO_TYPE_LABEL_KEYS[type]), minutesOf(durationSec), formatVideoFileSize(fileSize)]
  return (
    <article className="teach-videos__card" data-unavailable={!isPlayable || undefined}>
      {(coverUrl || isPlayable) && (
        <span className="teach-videos__poster">
          {coverUrl ? (
            <img src={coverUrl} alt="" loading="lazy" />
          ) : (
            <video src={videoUrl} muted playsInline preload="metadata" aria-hidden tabIndex={-1} />
          )}
        </span>
      )}
      <small>{facts.filter(Boolean).join(' · ')}</small>
      <h3>
        {isPlayable ? (
          <button
            type="button"
            aria-label={t('panelExtras.teachVideo.playAria', { title })}
            onClick={() => onPlay(item)}
          >
            {title}
          </button>
        ) : (
          title
        )}
      </h3>
      {description && <p>{description}</p>}
      <small aria-hidden className="teach-videos__hint">
        {isPlayable && <Icon icon={Play} size="sm" />}
        {t(isPlayable ? 'panelExtras.teachVideo.playVideo' : 'panelExtras.teachVideo.videoPreparing')}
      </small>
    </article>
  )
}

/**
 * With a label the placeholder is announced to screen readers, without one it is hidden. The list
 * labels only the first, so loading is read out once and not for every card.
 */
export function TeachVideoCardSkeleton({ label }: { label?: string }) {
  return (
    <div className="teach-videos__card" aria-hidden={!label}>
      <Skeleton
        variant="rectangular"
        className="teach-videos__poster"
        {...(label ? { label } : { decorative: true })}
      />
      <Skeleton decorative width="36%" height={12} />
      <Skeleton decorative lines={2} height={13} gap={6} />
    </div>
  )
}

function minutesOf(seconds?: number): string {
  // A missing length and a length of 0 both give an empty string, which the card leaves out.
  if (!seconds) return ''
  // Rounded before it is split, so that 59.7 becomes 1:00 and not 0:60; 125.6 gives 2:06. Hours
  // are not split off: 3700 reads 61:40.
  const whole = Math.round(seconds)
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}
