import { type Attachments, attachments } from '@/components/assistant/attachments'
import { type Conversation, conversation } from '@/components/assistant/conversation'
import { type Nudges, nudges } from '@/components/assistant/nudges'
import { type VoiceMode, voiceMode } from '@/components/assistant/voice-mode'

/** What the chat screen is made of. The voice sends what it hears, and a reply that comes is read aloud. */
export interface Chat {
  talk: Conversation
  voice: VoiceMode
  files: Attachments
  nudges: Nudges
}

export function createChat(): Chat {
  const files = attachments()
  const greeting = nudges()
  const voice: VoiceMode = voiceMode({
    isReplying: () => talk.isReplying(),
    stopReply: () => talk.stop(),
    send: (spoken) => void talk.send({ spoken }),
  })
  const talk: Conversation = conversation({
    files,
    voice,
    nearest: () => greeting.now().nearest,
    refreshNudges: () => void greeting.refresh(false),
  })
  return { talk, voice, files, nudges: greeting }
}
