import { useRouter } from 'expo-router'
import { useRef, useState } from 'react'
import { ScrollView, StyleSheet, Text, View } from 'react-native'
import { ApiError, errorMessage } from '@/client/api-error'
import { confirm, showAlert } from '@/client/platform/dialogs'
import { type RfiChanged, rfisApi } from '@/client/rfis-api'
import { newSaveId, stepOf } from '@/client/save-id'
import { photosToAdd } from '@/components/projects/added-photos'
import { Answers, Drawings, Facts, Outcome, QuestionFiles, Variations } from '@/components/projects/rfi-details'
import { AnswerForm, CloseForm, EMPTY_ANSWER, EMPTY_CLOSE } from '@/components/projects/rfi-forms'
import { RfiState } from '@/components/projects/rfi-row'
import { UnsentList } from '@/components/projects/unsent'
import { photosText, sendOrKeep } from '@/components/projects/unsent-work'
import { useForm } from '@/components/projects/use-kept'
import { Button, Header, Loaded, Notice, PullToRefresh, Screen, SectionLabel } from '@/components/ui'
import { AboveKeyboard } from '@/components/ui/above-keyboard'
import { openWeb } from '@/components/ui/open-web'
import { colors, spacing, type } from '@/components/ui/theme'
import { useLoad } from '@/components/ui/use-load'
import { useParams } from '@/components/ui/use-params'
import {
  allowedRfiActions,
  RFI_ACTION_LABELS,
  type RfiAction,
  type RfiCloseOutcome,
  rfiDueState,
} from '@/domain/projects/rfis'
import { localDay } from '@/domain/shared/days'
import { shortDate } from '@/domain/shared/format'

type FormName = 'respond' | 'close'

interface FollowUp {
  page: string
  outcome: RfiCloseOutcome
}

const ADD_FAILED = "Couldn't add the photo"

export default function RfiScreen() {
  const { id, rfiId, name } = useParams<{ id?: string; rfiId?: string; name?: string }>()
  return <OneRfi key={rfiId} id={id} rfiId={rfiId} name={name} />
}

function OneRfi({ id = '', rfiId = '', name }: { id?: string; rfiId?: string; name?: string }) {
  const router = useRouter()
  const loaded = useLoad(id && rfiId ? () => rfisApi.get(id, rfiId) : null, [id, rfiId])
  const answer = useForm(`answer to rfi ${rfiId}`, EMPTY_ANSWER)
  const close = useForm(`close rfi ${rfiId}`, EMPTY_CLOSE)
  const [wantedForm, setWantedForm] = useState<FormName | null>()
  const [followUp, setFollowUp] = useState<FollowUp | null>(null)
  const [isBusy, setBusy] = useState(false)
  const column = useRef<ScrollView>(null)
  const hasOpened = useRef(false)

  // What was filled in before is in sight when the person comes back.
  const openForm = wantedForm === undefined ? (answer.isEmpty ? null : 'respond') : wantedForm
  const number = loaded.data?.rfi.rfi_number
  const named = number || 'This RFI'

  /** Null when it failed, which the person has been told. */
  const change = async (save: () => Promise<RfiChanged>): Promise<RfiChanged | null> => {
    setBusy(true)
    try {
      const changed = await save()
      if (changed.warning) showAlert('Saved, with a note', changed.warning)
      return changed
    } catch (failure) {
      const hasMoved = failure instanceof ApiError && failure.status === 409
      showAlert(hasMoved ? 'It changed while you were looking' : "Couldn't save that", errorMessage(failure))
      await loaded.reload()
      return null
    } finally {
      setBusy(false)
    }
  }

  const saveAnswer = async () => {
    const { response, from, photos } = answer.values
    const [text, by] = [response.trim(), from.trim()]
    if (!text) return
    const saved = await change(() =>
      answer.send(async (saveId) => {
        const sent = { action: 'respond', response: text, ...(by && { responded_by: by }) } as const
        const recorded = await rfisApi.act(id, rfiId, sent, { saveId })
        if (photos.length > 0) {
          const answerId = recorded.response_id ?? null
          const work = { kind: 'rfi photos', projectId: id, rfiId, answerId, photos } as const
          const what = `${photosText(photos)} of the answer to ${named}`
          await sendOrKeep(work, what, stepOf(saveId, 'photos')).catch((failure) =>
            showAlert('The answer is saved, but the photo did not upload', errorMessage(failure)),
          )
        }
        return recorded
      }),
    )
    if (!saved) return
    setWantedForm(null)
    await loaded.reload()
  }

  const closeIt = async () => {
    const { outcome } = close.values
    const note = close.values.note.trim()
    const saved = await change(() =>
      close.send(
        (saveId) => rfisApi.act(id, rfiId, { action: 'close', outcome, ...(note && { note }) }, { saveId }),
        (now) => ({ ...now, note: '' }),
      ),
    )
    if (!saved) return
    setWantedForm(null)
    setFollowUp(saved.next_href ? { page: saved.next_href, outcome } : null)
    // What follows stands at the top, and the form was at the bottom.
    if (saved.next_href) column.current?.scrollTo({ y: 0, animated: true })
    await loaded.reload()
  }

  const withdrawOrReopen = async (action: 'void' | 'reopen') => {
    const isSure = await confirm(
      action === 'void'
        ? {
            title: `Withdraw ${named}?`,
            message: 'For an RFI that should never have been raised. Its answers are kept.',
            action: 'Withdraw',
            destructive: true,
          }
        : { title: `Reopen ${named}?`, message: 'What is still unanswered?', action: 'Reopen' },
    )
    if (!isSure || !(await change(() => rfisApi.act(id, rfiId, { action }, { saveId: newSaveId() })))) return
    setFollowUp(null)
    await loaded.reload()
  }

  const begin = (action: RfiAction) => {
    setFollowUp(null)
    if (action === 'void' || action === 'reopen') return withdrawOrReopen(action)
    hasOpened.current = openForm !== action
    setWantedForm(openForm === action ? null : action)
  }
  /** A form opens below the button, where it may be out of sight. */
  const showForm = () => {
    if (hasOpened.current) column.current?.scrollToEnd({ animated: true })
    hasOpened.current = false
  }

  const addPhotos = async () => {
    const photos = await photosToAdd(ADD_FAILED)
    if (photos.length === 0) return
    setBusy(true)
    try {
      const work = { kind: 'rfi photos', projectId: id, rfiId, answerId: null, photos } as const
      await sendOrKeep(work, `${photosText(photos)} of ${named}`)
      await loaded.reload()
    } catch (failure) {
      showAlert(ADD_FAILED, errorMessage(failure))
    } finally {
      setBusy(false)
    }
  }

  return (
    <Screen>
      <Header
        back
        eyebrow={number || 'rfi'}
        title={loaded.data ? (loaded.data.rfi.subject ?? '') : name || 'RFI'}
        titleLines={3}
        subtitle={loaded.data && name}
      />
      <UnsentList place={`rfis ${id}`} onSent={loaded.reload} />
      <AboveKeyboard style={styles.fill}>
        <Loaded from={loaded}>
          {({ rfi, files, drawings, responses, variations }) => {
            const today = localDay()
            const due = rfiDueState(rfi, today)
            const actions = allowedRfiActions(rfi.status)
            return (
              <ScrollView
                ref={column}
                onContentSizeChange={showForm}
                keyboardShouldPersistTaps="handled"
                refreshControl={<PullToRefresh of={loaded} />}
                contentContainerStyle={styles.content}
              >
                <View style={styles.top}>
                  <RfiState rfi={rfi} today={today} />
                  {due.overdue && (
                    <Notice tone="red" icon="alert-circle-outline">
                      {`The answer was due ${shortDate(due.dueIso)}${due.fromFallback ? ' (10 days from when it was raised)' : ''}. Chase it from the web: Send for an answer, or Remind.`}
                    </Notice>
                  )}
                  {followUp && <NextStep {...followUp} />}
                  <Facts rfi={rfi} due={due} />
                </View>

                <SectionLabel>question</SectionLabel>
                <View style={styles.question}>
                  <Text selectable style={[type.body, !rfi.description && { color: colors.textFaint }]}>
                    {rfi.description || 'No detail beyond the subject.'}
                  </Text>
                  <QuestionFiles files={files} />
                  {actions.includes('respond') && (
                    <Button
                      compact
                      variant="ghost"
                      icon="camera-outline"
                      label="Add a photo to the question"
                      disabled={isBusy}
                      onPress={addPhotos}
                    />
                  )}
                </View>
                <Drawings projectId={id} drawings={drawings} />
                <Answers responses={responses} files={files} />
                <Outcome rfi={rfi} />
                <Variations
                  variations={variations}
                  onPress={() => router.push({ pathname: '/project/[id]/variations', params: { id, name } })}
                />

                <SectionLabel>next</SectionLabel>
                <View style={styles.actions}>
                  {actions.map((action) => (
                    <Button
                      key={action}
                      compact
                      variant={action === 'respond' ? 'accent' : 'secondary'}
                      label={RFI_ACTION_LABELS[action]}
                      disabled={isBusy}
                      onPress={() => begin(action)}
                      style={styles.action}
                    />
                  ))}
                </View>
                {openForm === 'respond' && (
                  <AnswerForm
                    form={answer.values}
                    sending={answer.isSending || isBusy}
                    onChange={answer.change}
                    onPhoto={async () => answer.add('photos', await photosToAdd(ADD_FAILED))}
                    onSubmit={saveAnswer}
                  />
                )}
                {openForm === 'close' && (
                  <CloseForm
                    form={close.values}
                    sending={close.isSending || isBusy}
                    onChange={close.change}
                    onSubmit={closeIt}
                  />
                )}
                <Button
                  compact
                  variant="ghost"
                  icon="open-outline"
                  label="Send it for an answer on the web"
                  onPress={() =>
                    openWeb(`/projects/${encodeURIComponent(id)}/drawings?tab=rfis&rfi=${encodeURIComponent(rfiId)}`)
                  }
                  style={styles.web}
                />
              </ScrollView>
            )
          }}
        </Loaded>
      </AboveKeyboard>
    </Screen>
  )
}

/** What the close that was just made here leads to. */
function NextStep({ page, outcome }: FollowUp) {
  const isVariation = outcome === 'variation'
  return (
    <>
      <Notice icon="arrow-forward-outline">
        {isVariation
          ? 'Closed as a variation. Nothing is raised until you raise it.'
          : 'Closed as a drawing revision. The sheet is reissued on the web.'}
      </Notice>
      <Button
        variant="secondary"
        icon="open-outline"
        label={isVariation ? 'Raise the variation on the web' : 'Revise the drawing on the web'}
        onPress={() => openWeb(page)}
      />
    </>
  )
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  content: { padding: spacing.md, paddingBottom: spacing.xl },
  top: { gap: 12 },
  question: { gap: 12 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, marginBottom: spacing.md },
  // Pressed with gloves on.
  action: { flexGrow: 1, minHeight: 48 },
  web: { marginTop: spacing.sm },
})
