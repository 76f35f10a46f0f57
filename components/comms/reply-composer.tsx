import { ActivityIndicator, Platform, StyleSheet, Text, TextInput, View } from 'react-native'
import { showAlert } from '@/client/platform/dialogs'
import { errorMessage } from '@/client/requests/api-error'
import type { Channel } from '@/components/comms/comms-model'
import { KIND_ICONS } from '@/components/comms/conversation-row'
import { isFilledIn, useForm } from '@/components/forms/use-form'
import { Icon } from '@/components/ui/icon'
import { chosen, Press } from '@/components/ui/press'
import { colors, fieldFontSize, fonts, glass, radius, tones } from '@/components/ui/theme'

const LABELS: Readonly<Record<Channel, string>> = { sms: 'Text', whatsapp: 'WhatsApp', email: 'Email reply' }

/** Phones let a text box grow with its text by themselves. */
const GROWS = Platform.OS === 'web' ? { rows: 1 } : {}
const GROWS_STYLE: object = Platform.OS === 'web' ? { fieldSizing: 'content' } : {}

/** `sent` is what is going out: who types another message over it meanwhile still has it, should it fail. */
const NO_TEXT = { text: '', sent: '' }
const formOf = (conversationKey: string) => `reply ${conversationKey}`

/** Whether something was typed to them that they were not sent. */
export const hasUnsentReply = (conversationKey: string): boolean => isFilledIn(formOf(conversationKey))

/** What did not go out stands before what was typed over it. */
const withUnsent = ({ text, sent }: typeof NO_TEXT): string =>
  text.startsWith(sent) ? text : [sent, text].filter(Boolean).join('\n')

export interface ReplyComposerProps {
  /** The conversation's key. What was typed is there again when the person comes back to it. */
  conversationKey: string
  channels: readonly Channel[]
  channel: Channel
  onChannel: (channel: Channel) => void
  placeholder: string
  /** Fails when it was not sent: what was typed stays until it has been. */
  onSend: (text: string, saveId: string) => Promise<unknown>
  /** Shows what was sent. */
  onSent: () => Promise<unknown>
}

export function ReplyComposer(props: ReplyComposerProps) {
  const { conversationKey, channels, channel, onChannel, placeholder, onSend, onSent } = props
  const form = useForm(formOf(conversationKey), NO_TEXT, onSent)
  const sending = form.isSending
  const text = sending ? form.values.text : withUnsent(form.values)
  const hasText = text.trim() !== ''

  const send = async () => {
    if (!hasText || sending) return
    // What was typed meanwhile is the beginning of the next message.
    const next = (now: typeof NO_TEXT) => ({
      text: now.text.startsWith(text) ? now.text.slice(text.length) : now.text,
      sent: '',
    })
    form.change({ text, sent: text })
    try {
      await form.send((saveId) => onSend(text.trim(), saveId), next)
      await onSent()
    } catch (failure) {
      showAlert("Couldn't send", errorMessage(failure))
    }
  }

  return (
    <View style={styles.composer}>
      {channels.length > 1 && (
        <View style={styles.channels}>
          {channels.map((id) => {
            const color = id === channel ? tones.green.fg : colors.textDim
            return (
              <Press
                key={id}
                role="button"
                {...chosen(id === channel)}
                onPress={() => onChannel(id)}
                reach={{ down: 7 }}
                style={[
                  styles.channel,
                  id === channel && { backgroundColor: tones.green.bg, borderColor: tones.green.fg },
                ]}
              >
                <Icon name={KIND_ICONS[id]} size={13} color={color} />
                <Text style={[styles.channelLabel, { color }]}>{LABELS[id]}</Text>
              </Press>
            )
          })}
        </View>
      )}
      <View style={styles.line}>
        <TextInput
          multiline
          {...GROWS}
          aria-label={placeholder}
          placeholder={placeholder}
          placeholderTextColor={colors.textGhost}
          value={text}
          onChangeText={(typed) => form.change(sending ? { text: typed } : { text: typed, sent: '' })}
          style={[styles.input, GROWS_STYLE]}
        />
        <Press
          role="button"
          aria-label="Send"
          aria-busy={sending}
          disabled={!hasText || sending}
          onPress={send}
          style={[styles.send, (hasText || sending) && { backgroundColor: colors.accent }]}
        >
          {sending ? (
            <ActivityIndicator size="small" color={colors.bgBase} />
          ) : (
            <Icon name="arrow-up" size={20} color={hasText ? colors.bgBase : colors.textGhost} />
          )}
        </Press>
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  composer: {
    gap: 10,
    paddingHorizontal: 12,
    paddingVertical: 10,
    borderTopWidth: 1,
    borderTopColor: glass.card.divider,
    backgroundColor: colors.bgSurface,
  },
  channels: { flexDirection: 'row', gap: 6 },
  channel: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    minHeight: 30,
    paddingHorizontal: 11,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: radius.pill,
  },
  channelLabel: { fontFamily: fonts.sansSemi, fontSize: 12 },
  line: { flexDirection: 'row', alignItems: 'flex-end', gap: 8 },
  input: {
    flex: 1,
    minWidth: 0,
    minHeight: 44,
    maxHeight: 140,
    paddingHorizontal: 14,
    paddingVertical: 11,
    fontFamily: fonts.sans,
    fontSize: fieldFontSize,
    lineHeight: 20,
    color: colors.textBody,
    backgroundColor: 'rgba(0,0,0,0.25)',
    borderWidth: 1,
    borderColor: glass.card.rim,
    borderRadius: radius.xl,
    outlineColor: colors.accent,
  },
  send: {
    width: 44,
    height: 44,
    borderRadius: 22,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.bgElevated,
  },
})
