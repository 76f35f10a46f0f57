import { memo, useLayoutEffect, useMemo, useRef } from 'react'
import { StyleSheet, Text, View } from 'react-native'
import { PhoneCard } from '@/components/assistant/cards/phone-card'
import { ChoiceCard } from '@/components/assistant/choice-card'
import { Markdown } from '@/components/assistant/markdown'
import { cleanText, keepUnchanged, type ShownBlock, shownBlocks } from '@/components/assistant/message-model'
import { PlanSummary } from '@/components/assistant/plan-summary'
import { Thinking } from '@/components/assistant/thinking'
import { Num } from '@/components/ui'
import { Icon } from '@/components/ui/icon'
import { openUrl } from '@/components/ui/open-web'
import { Press } from '@/components/ui/press'
import { GlassFill, glassSurface } from '@/components/ui/surfaces'
import { useTextScale } from '@/components/ui/text-scale'
import { colors, fonts, radius, type } from '@/components/ui/theme'
import type { BlockOf, ChoiceAnswer } from '@/domain/assistant/reply-grammar'
import { money } from '@/domain/shared/format'

export { stripSummaryTags } from '@/domain/assistant/reply-grammar'

type OnChoice = (id: string, answer: ChoiceAnswer) => void

export interface AssistantMessageProps {
  /** The reply, or as much of it as has come. */
  content: string
  /** The message is still being received. */
  streaming?: boolean
  /** The answers that wait to be sent, by the id of their question. Only the latest message has them. */
  choices?: ReadonlyMap<string, ChoiceAnswer>
  /** The questions that the conversation has answered. */
  answered: ReadonlySet<string>
  onChoice?: OnChoice
  /** Tells this message from all others that the app has shown. */
  timingKey: string
}

export const AssistantMessage = memo((props: AssistantMessageProps) => {
  const { content, streaming = false, choices, answered, onChoice, timingKey } = props
  const drawn = useRef<ShownBlock[]>([])
  const blocks = useMemo(() => keepUnchanged(drawn.current, shownBlocks(content, streaming)), [content, streaming])
  useLayoutEffect(() => {
    drawn.current = blocks
  }, [blocks])
  return (
    <View style={styles.message}>
      {blocks.map((block, index) => (
        <BlockView
          key={block.type === 'phone-card' ? `${block.kind}:${block.ids.join(',')}` : index}
          b={block}
          last={index === blocks.length - 1}
          streaming={streaming}
          timing={`${timingKey}:${index}`}
          answer={block.type === 'choice' ? choices?.get(block.id) : undefined}
          answered={block.type === 'choice' && answered.has(block.question)}
          onChoice={onChoice}
        />
      ))}
    </View>
  )
})

interface BlockViewProps {
  b: ShownBlock
  last: boolean
  streaming: boolean
  timing: string
  answer?: ChoiceAnswer
  answered: boolean
  onChoice?: OnChoice
}

export const BlockView = memo(({ b, last, streaming, timing, answer, answered, onChoice }: BlockViewProps) => {
  switch (b.type) {
    case 'text':
      return <Markdown text={cleanText(b.text)} />
    case 'thinking':
      return <Thinking text={b.text} live={b.open && streaming && last} timing={timing} />
    case 'plan':
      return <PlanSummary text={b.text} live={b.open && streaming && last} />
    case 'choice':
      return (
        <ChoiceCard
          b={b}
          answer={answer}
          answered={answered}
          disabled={!onChoice || streaming}
          onChange={(next) => onChoice?.(b.id, next)}
        />
      )
    case 'section':
      return <SectionRow section={b} />
    case 'download':
      return <DownloadRow file={b} />
    case 'phone-card':
      return <PhoneCard kind={b.kind} ids={b.ids} title={b.title} />
    case 'card':
      return (
        <View style={styles.pill}>
          <Icon name="desktop-outline" size={13} color={colors.textDim} />
          <Text style={[type.caption, { flexShrink: 1 }]}>{`${b.label} · on the web`}</Text>
        </View>
      )
  }
})

/** A section of an estimate. */
const SectionRow = ({ section }: { section: BlockOf<'section'> }) => (
  <View style={styles.row}>
    <GlassFill />
    <Num color={colors.textFaint}>{String(section.number).padStart(2, '0')}</Num>
    <View style={styles.rowTexts}>
      <Text numberOfLines={1} style={styles.rowTitle}>
        {section.name}
      </Text>
      <Text style={type.caption}>
        {`${section.lines} lines · ${section.committed ? 'on the estimate' : 'proposed'}`}
      </Text>
    </View>
    <Num color={colors.textPrimary}>{money(section.total)}</Num>
  </View>
)

function DownloadRow({ file: { url, filename, format } }: { file: BlockOf<'download'> }) {
  const lines = Math.ceil(useTextScale())
  return (
    <Press role="button" aria-label={`Download ${filename}`} onPress={() => openUrl(url)} style={styles.row}>
      {({ pressed }) => (
        <>
          <GlassFill pressed={pressed} />
          <Icon name="download-outline" size={18} color={colors.accent} />
          <Text numberOfLines={lines} style={[styles.rowTitle, { flex: 1 }]}>
            {filename}
          </Text>
          <Text style={type.eyebrow}>{format}</Text>
        </>
      )}
    </Press>
  )
}

const styles = StyleSheet.create({
  message: { gap: 12 },
  row: {
    ...glassSurface,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 48,
    paddingHorizontal: 14,
    paddingVertical: 8,
    borderRadius: radius.lg,
  },
  rowTexts: { flex: 1 },
  rowTitle: { ...type.body, fontFamily: fonts.sansSemi, color: colors.textPrimary },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    gap: 7,
    maxWidth: '100%',
    paddingHorizontal: 11,
    paddingVertical: 6,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: radius.pill,
  },
})
