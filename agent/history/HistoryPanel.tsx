/*
 * Draws the history: the recent conversations, a folder for each project, one for those without a
 * project, and in place of them all the recently deleted ones. The lists are filtered from the one
 * array in the history store, so a rename or a move shows in each open list at once. Changes go
 * through ConversationHistory, whose promise tells the title editors whether they may close, while
 * a failure appears above the lists as `mutationError`. Opening or beginning a conversation goes
 * through the controller and then calls `onDone`.
 */
import { ChevronDown, ChevronRight, History, MessageSquarePlus, Plus } from 'lucide-react'
import { useEffect, useState, type ComponentProps, type DragEvent, type ReactNode } from 'react'
import { useStore } from 'zustand'
import type { TurnController } from '#agent/panel/TurnController.ts'
import { formatListTime } from '#app/i18n/time/dateTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { MenuItem, MenuSeparator } from '#app/kit/menu/MenuItem.tsx'
import { RowMenu } from '#app/kit/menu/RowMenu.tsx'
import { Spinner } from '#app/kit/status/Spinner.tsx'
import type { AgentProject, ConversationSummary } from '#packages/core/agent/conversations.ts'
import { IDLE, isInGroup, type ConversationGroup } from './ConversationHistory.ts'
import { GroupFooter } from './GroupFooter.tsx'
import { InlineTitleEditor } from './InlineTitleEditor.tsx'
import { RecentlyDeletedList } from './RecentlyDeletedList.tsx'
import './HistoryPanel.css'

/**
 * Marks a drag as one of a conversation, so that a folder lets files and text pass. It has to be
 * in lower case: `setData` lowers the type it is given, while `types.includes` compares exactly.
 */
const DRAGGED_TYPE = 'application/x-agent-conversation'

interface HistoryPanelProps {
  controller: TurnController
  /** A conversation was opened, or a new one begun. */
  onDone: () => void
}

/** The conversations of the user, the latest first, and those of each project. */
export function HistoryPanel({ controller, onDone }: HistoryPanelProps) {
  const { t } = useI18n()
  const { history } = controller
  // Without a selector the panel renders again after every change of the history store. The parts
  // below pick the fields they need.
  const { projects, projectsState, unassignedCount, isBusy, mutationError } = useStore(history.store)
  const isPending = useStore(controller.store, (state) => state.isPending)
  const [showsBin, setShowsBin] = useState(false)
  const [isAdding, setAdding] = useState(false)
  // `void` keeps the promise from React, which expects an effect to return a cleanup function or
  // nothing. Coming back from the deleted ones doesn't run this again, since the panel stays
  // mounted; `takeInRestored` reads the lists itself.
  useEffect(() => void history.refresh(), [history])
  // This return has to stay below the hooks, which must run in the same order on each render. The
  // folders are unmounted meanwhile and come back closed, but `isAdding` lives in the panel and is
  // kept.
  if (showsBin) {
    return (
      <div className="agent-history">
        <RecentlyDeletedList
          blocked={isPending}
          onBack={() => setShowsBin(false)}
          onRestored={(id) => history.takeInRestored(id)}
        />
      </div>
    )
  }
  // The editor for a new project closes only when `createProject` resolves to true, so a refusal
  // or a failure leaves it open. The footer of the projects never offers a next page, because
  // `projectsState` gets no cursor. The unassigned folder needs at least one project, as without
  // any it would repeat the recent list.
  return (
    <div className="agent-history">
      {mutationError && (
        <p className="agent-history__error" role="alert">
          {mutationError}
        </p>
      )}
      <h3>{t('chartAgent.history.recent')}</h3>
      <Conversations group="all" label={t('chartAgent.history.recent')} controller={controller} onDone={onDone} />
      <MenuSeparator />
      <div className="agent-history__heading">
        <h3>{t('chartAgent.history.projects')}</h3>
        <IconButton
          size="sm"
          icon={<Icon icon={Plus} size="sm" />}
          aria-label={t('chartAgent.history.newProject')}
          onClick={() => setAdding(true)}
        />
      </div>
      {isAdding && (
        <InlineTitleEditor
          label={t('chartAgent.history.projectName')}
          busy={isBusy}
          onCancel={() => setAdding(false)}
          onSave={(title) => void history.createProject(title).then((isDone) => isDone && setAdding(false))}
        />
      )}
      {projects.map((project) => (
        <ProjectRow key={project.projectId} project={project} controller={controller} onDone={onDone} />
      ))}
      <GroupFooter
        status={projectsState}
        isEmpty={projects.length === 0 && !isAdding}
        emptyText={t('chartAgent.history.noProjects')}
        onLoad={() => void history.loadProjects()}
      />
      {projects.length > 0 && unassignedCount > 0 && (
        <Folder
          group="unassigned"
          title={t('chartAgent.history.unassigned')}
          count={unassignedCount}
          listLabel={t('chartAgent.history.unassignedAria')}
          controller={controller}
          onDone={onDone}
        />
      )}
      <MenuSeparator />
      <Button
        size="sm"
        variant="ghost"
        className="agent-history__back"
        icon={<Icon icon={History} size="sm" />}
        onClick={() => setShowsBin(true)}
      >
        {t('chartAgent.history.recentlyDeleted')}
      </Button>
    </div>
  )
}

interface ListProps extends HistoryPanelProps {
  group: ConversationGroup
}

function Conversations({ group, label, controller, onDone }: ListProps & { label: string }) {
  const { t } = useI18n()
  const { history } = controller
  const conversations = useStore(history.store, (state) => state.conversations)
  // A group that hasn't been read has no entry. As IDLE it gets no footer at all, so it isn't
  // called empty before the service has answered.
  const status = useStore(history.store, (state) => state.groups[group]) ?? IDLE
  // Filtered here and not in the selector, which would hand the store a new array each time. A
  // conversation of project "p1" passes for "all" and for "p1", but not for "unassigned". The
  // recent list thus also gains the older conversations that opening a folder has read.
  const shown = conversations.filter((one) => isInGroup(one, group))
  return (
    <>
      <ul className="agent-history__list" aria-label={label}>
        {shown.map((one) => (
          <ConversationRow key={one.conversationId} conversation={one} controller={controller} onDone={onDone} />
        ))}
      </ul>
      <GroupFooter
        status={status}
        isEmpty={shown.length === 0}
        emptyText={t(group === 'all' ? 'chartAgent.history.empty' : 'chartAgent.history.noConversations')}
        onLoad={(cursor) => void history.loadConversationGroup(group, cursor)}
      />
    </>
  )
}

function ConversationRow({
  conversation: { conversationId: id, title, latestTurnAt, projectId = null },
  controller,
  onDone,
}: HistoryPanelProps & { conversation: ConversationSummary }) {
  const { t } = useI18n()
  const { history } = controller
  const projects = useStore(history.store, (state) => state.projects)
  const isBusy = useStore(history.store, (state) => state.isBusy)
  const isPending = useStore(controller.store, (state) => state.isPending)
  // Selects a boolean, not the id, so that opening another conversation changes this value just in
  // the row that is left and the row that is entered.
  const isShown = useStore(controller.store, (state) => state.conversation.id === id)
  const [isRenaming, setRenaming] = useState(false)
  // The editor takes the place of the whole row, and stays when the title is invalid or the change
  // fails, since `mutateConversation` then resolves to false.
  if (isRenaming) {
    return (
      <li>
        <InlineTitleEditor
          label={t('chartAgent.history.conversationName')}
          initialTitle={title}
          busy={isBusy}
          onCancel={() => setRenaming(false)}
          onSave={(text) =>
            void history
              .mutateConversation(id, { kind: 'rename', title: text })
              .then((isDone) => isDone && setRenaming(false))
          }
        />
      </li>
    )
  }
  // The history is left only once the conversation has been opened. If that fails, the user stays
  // in the list.
  const open = () => void controller.loadConversation(id).then((isOpen) => isOpen && onDone())
  const moveTo = (target: string | null) => void history.mutateConversation(id, { kind: 'move', projectId: target })
  // A row can't be dragged while an answer is pending, but can during another change, because
  // moves wait for their turn where other changes are refused. `data-shown` is undefined instead
  // of false, so that the attribute is absent from the other rows. The menu leaves out the project
  // that the conversation is in already, and offers to move it out only if it has one.
  return (
    <li
      className="agent-history__row"
      data-shown={isShown || undefined}
      draggable={!isPending}
      onDragStart={(event) => event.dataTransfer.setData(DRAGGED_TYPE, id)}
    >
      <button type="button" className="agent-history__title" title={title} disabled={isPending} onClick={open}>
        {title}
      </button>
      {isShown && isPending ? (
        <Spinner size="sm" decorative />
      ) : (
        <time className="agent-history__aside" dateTime={latestTurnAt}>
          {formatListTime(latestTurnAt)}
        </time>
      )}
      <Actions name={title} disabled={isPending || isBusy}>
        {(after) => (
          <>
            <MenuItem label={t('chartAgent.history.rename')} onClick={after(() => setRenaming(true))} />
            {projects
              .filter((project) => project.projectId !== projectId)
              .map((project) => (
                <MenuItem
                  key={project.projectId}
                  label={t('chartAgent.history.moveTo', { title: project.title })}
                  onClick={after(() => moveTo(project.projectId))}
                />
              ))}
            {projectId !== null && (
              <MenuItem label={t('chartAgent.history.moveOut')} onClick={after(() => moveTo(null))} />
            )}
            <MenuSeparator />
            <MenuItem
              danger
              label={t('chartAgent.history.delete')}
              onClick={after(() => void history.mutateConversation(id, { kind: 'delete' }))}
            />
          </>
        )}
      </Actions>
    </li>
  )
}

function ProjectRow({ project, controller, onDone }: HistoryPanelProps & { project: AgentProject }) {
  const { t } = useI18n()
  const { history } = controller
  const { projectId, title } = project
  const isBusy = useStore(history.store, (state) => state.isBusy)
  const isPending = useStore(controller.store, (state) => state.isPending)
  const [isRenaming, setRenaming] = useState(false)
  // Replaces the folder, which loses its open state and comes back closed. `renameProject`
  // resolves after the projects were asked for again, so the row normally returns with its new
  // title.
  if (isRenaming) {
    return (
      <InlineTitleEditor
        label={t('chartAgent.history.projectName')}
        initialTitle={title}
        busy={isBusy}
        onCancel={() => setRenaming(false)}
        onSave={(text) => void history.renameProject(projectId, text).then((isDone) => isDone && setRenaming(false))}
      />
    )
  }
  // Only a new conversation has to wait for a pending answer. Renaming and deleting a project
  // don't, as ConversationHistory checks `isOccupied` for conversations alone. No `count` is
  // passed, so the row shows no number.
  return (
    <Folder
      group={projectId}
      title={title}
      listLabel={t('chartAgent.history.projectAria', { title })}
      controller={controller}
      onDone={onDone}
    >
      <IconButton
        size="sm"
        icon={<Icon icon={MessageSquarePlus} size="sm" />}
        title={t('chartAgent.history.newChatInProject')}
        aria-label={t('chartAgent.history.newChatInProjectAria', { title })}
        disabled={isPending}
        onClick={() => {
          controller.newConversation(projectId)
          onDone()
        }}
      />
      <Actions name={title} disabled={isBusy}>
        {(after) => (
          <ProjectItems
            project={project}
            onRename={after(() => setRenaming(true))}
            onDelete={after(() => void history.removeProject(project))}
            onCancel={after(() => {})}
          />
        )}
      </Actions>
    </Folder>
  )
}

interface ProjectItemsProps {
  project: AgentProject
  onRename: () => void
  onDelete: () => void
  onCancel: () => void
}

/** Deleting a project that holds conversations asks first. */
function ProjectItems({ project: { conversationCount: count = 0 }, onRename, onDelete, onCancel }: ProjectItemsProps) {
  const { t } = useI18n()
  // A project without a `conversationCount` is taken to hold none. With a count of 3 the delete
  // item leads to the question, with 0 it deletes at once.
  const [isConfirming, setConfirming] = useState(false)
  if (isConfirming) {
    // The focus goes to cancel, so that pressing Enter a second time doesn't delete the project.
    return (
      <>
        <p className="agent-history__hint">{t('chartAgent.history.deleteProjectNote', { count })}</p>
        <MenuItem autoFocus label={t('chartAgent.common.cancel')} onClick={onCancel} />
        <MenuItem danger label={t('chartAgent.history.delete')} onClick={onDelete} />
      </>
    )
  }
  return (
    <>
      <MenuItem label={t('chartAgent.history.rename')} onClick={onRename} />
      <MenuItem
        danger
        label={t('chartAgent.history.delete')}
        onClick={count > 0 ? () => setConfirming(true) : onDelete}
      />
    </>
  )
}

/** A row that opens its list. A conversation that is dropped on it moves there. */
function Folder({
  group,
  title,
  listLabel,
  controller,
  onDone,
  count,
  children,
}: ListProps & { title: string; listLabel: string; count?: number; children?: ReactNode }) {
  const { history } = controller
  // Closing the folder unmounts its list, but the conversations stay in the store and are there at
  // once when it opens again.
  const [isOpen, setOpen] = useState(false)
  const [isTarget, setTarget] = useState(false)
  // Without `preventDefault` the browser may act on the drop itself. The id has to be read during
  // the event, since the data can't be reached afterwards; it is empty if something else was
  // dropped. "unassigned" is a group and no project id, so it becomes null, which takes the
  // conversation out of its project.
  const drop = (event: DragEvent) => {
    event.preventDefault()
    setTarget(false)
    const id = event.dataTransfer.getData(DRAGGED_TYPE)
    const projectId = group === 'unassigned' ? null : group
    if (id) void history.mutateConversation(id, { kind: 'move', projectId })
  }
  return (
    <section>
      <div
        className={classNames('agent-history__row', isTarget && 'agent-history__row--target')}
        onDragOver={(event) => {
          // Until the drop, the browser reveals the types of what is dragged but not its data, so
          // the type is all that can be checked here.
          if (!event.dataTransfer.types.includes(DRAGGED_TYPE)) return
          // This is what makes the row a place to drop on; without it no drop event would come.
          event.preventDefault()
          // `dragleave` also bubbles up from the buttons inside the row and clears the highlight.
          // The next `dragover`, which keeps firing, sets it again.
          setTarget(true)
        }}
        onDragLeave={() => setTarget(false)}
        onDrop={drop}
      >
        <button
          type="button"
          className="agent-history__title"
          title={title}
          aria-expanded={isOpen}
          onClick={() => {
            // Reads the first page at each opening, not just the first, so that conversations
            // moved elsewhere meanwhile drop out. Those already known are shown while it loads.
            if (!isOpen) void history.loadConversationGroup(group)
            setOpen(!isOpen)
          }}
        >
          <Icon icon={isOpen ? ChevronDown : ChevronRight} size="sm" />
          {title}
        </button>
        {count !== undefined && <span className="agent-history__aside">{count}</span>}
        {children}
      </div>
      {isOpen && (
        <div className="agent-history__folder">
          <Conversations group={group} label={listLabel} controller={controller} onDone={onDone} />
        </div>
      )}
    </section>
  )
}

interface ActionsProps extends Pick<ComponentProps<typeof RowMenu>, 'disabled' | 'children'> {
  name: string
}

/**
 * The label carries the name of the row, so that a screen reader can tell the otherwise equal menu
 * buttons apart.
 */
function Actions({ name, ...menu }: ActionsProps) {
  const { t } = useI18n()
  return (
    <RowMenu {...menu} label={t('chartAgent.history.actionsAria', { name })} title={t('chartAgent.history.actions')} />
  )
}
