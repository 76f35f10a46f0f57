import { StyleSheet, type TextStyle, type ViewStyle } from 'react-native'
import { boldItalic, headingItalic, italic } from '@/components/assistant/emphasis'
import { colors, fonts, radius } from '@/components/ui/theme'

const body: TextStyle = { fontFamily: fonts.sans, fontSize: 14.5, lineHeight: 24, color: colors.textBody }
const heading: TextStyle = { fontFamily: fonts.sansBold, lineHeight: 22, marginTop: 8, color: colors.textPrimary }
const strong: TextStyle = { fontFamily: fonts.sansBold, color: colors.textPrimary }
const cell: TextStyle = { fontFamily: fonts.sans, fontSize: 12.5, lineHeight: 18, color: colors.textBody }

/** The styles of a reply. */
export const markdownStyles = {
  text: body,
  headings: [
    { ...heading, fontSize: 16.5 },
    { ...heading, fontSize: 15 },
    { ...heading, fontSize: 14.5, fontFamily: fonts.sansSemi },
    { ...heading, fontSize: 14, fontFamily: fonts.sansSemi },
  ] satisfies TextStyle[],
  ...StyleSheet.create({
    strong,
    em: italic,
    headingEm: headingItalic,
    strongEm: { ...boldItalic, color: colors.textPrimary },
    del: { textDecorationLine: 'line-through' },
    link: { color: colors.accent },
    code: { fontFamily: fonts.mono, fontSize: 12.5, color: colors.warningFg, backgroundColor: colors.tagAmberBg },
    codeBlock: {
      padding: 12,
      backgroundColor: colors.bgSunken,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: radius.md,
    },
    codeText: { fontFamily: fonts.mono, fontSize: 12, lineHeight: 18, color: colors.textBody },
    list: { gap: 4 },
    item: { flexDirection: 'row', gap: 8 },
    itemContent: { flex: 1, gap: 4 },
    bullet: { ...body, color: colors.textDim },
    number: { ...body, fontFamily: fonts.mono, fontSize: 13, color: colors.textDim },
    quote: { gap: 8, paddingLeft: 12, borderLeftWidth: 2, borderLeftColor: colors.borderStrong },
    rule: { height: 1, marginVertical: 6, backgroundColor: colors.border },
    row: { flexDirection: 'row', gap: 10, paddingVertical: 7, borderBottomWidth: 1, borderBottomColor: colors.border },
    cell: { ...cell, flex: 1 },
    headerCell: { ...cell, flex: 1, fontFamily: fonts.sansSemi, fontSize: 12, color: colors.textPrimary },
  }),
  /** The room between two blocks. */
  blocks: { gap: 10 } satisfies ViewStyle,
}

export type MarkdownStyles = typeof markdownStyles

/** The styles of a person's own message. */
export const ownMarkdownStyles: MarkdownStyles = {
  ...markdownStyles,
  text: { ...body, fontSize: 15, lineHeight: 21 },
  blocks: { gap: 0 },
}
