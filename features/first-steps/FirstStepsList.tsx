import { ChevronDown, Circle, CircleCheck } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { dialogStack } from '#app/kit/dialog/dialogStack.ts'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { useOnboardingStore } from '#state/onboarding/useOnboardingStore.ts'
import {
  LISTED_TASKS,
  TASK_CATEGORIES,
  TASK_PLACES,
  tasksHere,
  useWindowKind,
  type FirstRunTask,
} from './firstRunTasks.ts'
import {
  closeFirstSteps,
  firstStepsAnchor,
  openFirstSteps,
  useFirstSteps,
  useHasFirstStepsAnchor,
} from './firstSteps.ts'
import { guideElements, guideTargetBounds, isSameRect, type GuideRect } from './guide/guideGeometry.ts'
import { GuidePointer } from './guide/GuidePointer.tsx'
import { pulseGuideTarget } from './guide/spotlight.ts'
import './FirstStepsList.css'

/** A place loads its code as it opens, so its control is looked for this often until it is there. */
const SEARCH_INTERVAL_MS = 100
/** In a narrow window the controls that have no room are behind this one, which is pointed at after so many attempts. */
const FALLBACK_TARGET = 'more-btn'
const FALLBACK_ATTEMPTS = 15

/** The list, and after a task has been started the pointer at its control. */
export function FirstSteps() {
  const { t } = useI18n()
  const { list, guided } = useFirstSteps()
  const isDialogOpen = dialogStack(({ stack }) => stack.length > 0)
  const hasStatusBar = useWindowKind() === 'wide'
  const hasAnchor = useHasFirstStepsAnchor()
  if (guided) return <Guide task={guided} />
  const title = t('platformUi.firstRunTask.title')
  if (!hasStatusBar) {
    return (
      <BottomSheet open onClose={closeFirstSteps} title={title} noPadding>
        <TaskList tasks={tasksHere()} />
      </BottomSheet>
    )
  }
  // A dropdown lies above every dialog, and a shortcut opens one without the press that would close the list.
  if (isDialogOpen || !hasAnchor) return null
  return (
    <DropdownPortal
      isOpen
      role="dialog"
      ariaLabel={title}
      className="ks-popover first-steps-popover"
      placement="top-end"
      anchorRef={firstStepsAnchor}
      isLongLived
      autoFocus={list === 'requested'}
      onClose={closeFirstSteps}
    >
      <h2>{title}</h2>
      <TaskList tasks={LISTED_TASKS} isBrief={list === 'offered'} />
    </DropdownPortal>
  )
}

/** With one more, the list would cover a newcomer's watchlist in a low window. */
const BRIEF_TASKS = 4

/** The brief list leaves the watchlist above it in view, since nobody has asked for it. */
function TaskList({ tasks: listed, isBrief = false }: { tasks: FirstRunTask[]; isBrief?: boolean }) {
  const { t } = useI18n()
  const onboarding = useOnboardingStore()
  const nextTask = listed.find(({ id }) => !onboarding.firstRunTasks[id])
  const isAllDone = !nextTask
  const categories = isBrief && nextTask ? [nextTask.category] : TASK_CATEGORIES
  const { setFirstRunSuccessCelebrated } = onboarding
  useEffect(() => {
    if (isAllDone) setFirstRunSuccessCelebrated(true)
  }, [isAllDone, setFirstRunSuccessCelebrated])
  const closeWith = (setFlag: (isOn: boolean) => void) => () => {
    setFlag(true)
    closeFirstSteps()
  }
  return (
    <div className="first-steps" data-brief={isBrief}>
      <p role="status">{t(isAllDone ? 'platformUi.firstRunTask.allDone' : 'platformUi.firstRunTask.intro')}</p>
      {categories.map((category) => {
        const ofCategory = listed.filter((task) => task.category === category)
        const first = nextTask ? ofCategory.indexOf(nextTask) : 0
        const tasks = isBrief ? ofCategory.slice(first, first + BRIEF_TASKS) : ofCategory
        return (
          tasks.length > 0 && (
            <section key={category}>
              {!isBrief && <h3>{t(`platformUi.firstRunTask.categories.${category}`)}</h3>}
              {tasks.map((task) => (
                <TaskRow key={task.id} task={task} isDone={onboarding.firstRunTasks[task.id] === true} />
              ))}
            </section>
          )
        )
      })}
      {isBrief && (
        <button type="button" className="first-steps__task" onClick={openFirstSteps}>
          <Icon icon={ChevronDown} />
          {t('platformUi.firstRunTask.showAll', { count: listed.length })}
        </button>
      )}
      {!isAllDone && (
        <footer>
          <Button variant="ghost" size="sm" onClick={closeWith(onboarding.setFirstRunNeverShow)}>
            {t('platformUi.firstRunTask.neverShow')}
          </Button>
          <Button size="sm" onClick={closeWith(onboarding.setFirstRunDismissed)}>
            {t('platformUi.firstRunTask.dismiss')}
          </Button>
        </footer>
      )}
    </div>
  )
}

function TaskRow({ task, isDone }: { task: FirstRunTask; isDone: boolean }) {
  const { t } = useI18n()
  return (
    <button
      type="button"
      className="first-steps__task"
      data-done={isDone}
      onClick={() => useFirstSteps.setState({ list: 'closed', guided: task })}
    >
      <Icon icon={isDone ? CircleCheck : Circle} />
      <span>
        {t(task.labelKey)}
        {isDone && <span className="sr-only">{t('platformUi.firstRunTask.done')}</span>}
      </span>
      <small>{t(task.descriptionKey)}</small>
    </button>
  )
}

/** Opens the place of a task, pulses its control, and points at it until the next click or Escape. */
function Guide({ task }: { task: FirstRunTask }) {
  const { t } = useI18n()
  const [target, setTarget] = useState<string>()
  useEffect(() => {
    TASK_PLACES[task.actionType]?.open?.()
    let attempts = 0
    let lastRect: GuideRect | undefined
    let endPulse: Release | undefined
    const search = setInterval(() => {
      const found =
        task.guideTargets.findLast((candidate) => guideTargetBounds([candidate])) ??
        (++attempts >= FALLBACK_ATTEMPTS && FALLBACK_TARGET)
      // A sheet slides in, and the spotlight does not follow its control.
      const rect = found ? guideTargetBounds([found]) : undefined
      const isAtRest = isSameRect(rect, lastRect)
      lastRect = rect
      // A wide window has no fallback, and its place may be slow to load.
      if (!found || !rect || !isAtRest) return
      clearInterval(search)
      setTarget(found)
      endPulse = pulseGuideTarget(found)
      // Who works by keys goes on from the control, unless the place that has opened took the focus itself.
      const [control] = guideElements(found)
      if (document.activeElement === firstStepsAnchor.current && control instanceof HTMLElement) control.focus()
    }, SEARCH_INTERVAL_MS)
    return releaseAll(
      () => clearInterval(search),
      () => endPulse?.(),
      listen(window, 'pointerdown', closeFirstSteps, { capture: true }),
      listen(window, 'keydown', ({ key }: KeyboardEvent) => key === 'Escape' && closeFirstSteps(), { capture: true }),
      // A finished task closes the guide too, for users who work with the keyboard alone.
      useOnboardingStore.subscribe(
        (state, before) => state.firstRunTasks !== before.firstRunTasks && closeFirstSteps(),
      ),
    )
  }, [task])
  return <GuidePointer target={target} label={t(task.labelKey)} />
}
