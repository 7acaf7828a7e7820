import { CirclePlay } from 'lucide-react'
import { useRef, useState } from 'react'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { DialogBody } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import './Film.css'

interface FilmProps {
  src: string
  poster?: string | undefined
  /** Names the film for screen readers. */
  label: string
}

/** A silent film, which starts by itself. After a failure it goes on from where it stood; another film begins anew. */
export function FilmPlayer(film: FilmProps) {
  return <Film key={film.src} {...film} />
}

function Film({ src, poster, label }: FilmProps) {
  const [hasFailed, setFailed] = useState(false)
  const reachedS = useRef(0)
  if (hasFailed) {
    return <ErrorState errorType="network" onRetry={() => setFailed(false)} />
  }
  return (
    <video
      className="film"
      src={src}
      poster={poster}
      aria-label={label}
      controls
      autoPlay
      muted
      playsInline
      preload="metadata"
      onLoadedMetadata={({ currentTarget }) => {
        if (reachedS.current > 0) currentTarget.currentTime = reachedS.current
      }}
      onTimeUpdate={({ currentTarget }) => (reachedS.current = currentTarget.currentTime)}
      onError={() => setFailed(true)}
    />
  )
}

/** A quiet button, which shows its film in a dialog. While that is open, the button has the attribute `data-film-open`. */
export function FilmButton({ title, ...film }: FilmProps & { title: string }) {
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <Button
        variant="ghost"
        size="sm"
        icon={<Icon icon={CirclePlay} />}
        aria-haspopup="dialog"
        data-film-open={isOpen || undefined}
        onClick={() => setOpen(true)}
      >
        {title}
      </Button>
      <TitledDialog open={isOpen} onOpenChange={setOpen} title={title} size="lg">
        <DialogBody>
          <FilmPlayer {...film} />
        </DialogBody>
      </TitledDialog>
    </>
  )
}
