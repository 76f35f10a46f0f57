import { Children, type ReactNode } from 'react'
import { type StyleProp, Text, type TextStyle } from 'react-native'
import { type as textStyles } from './theme'

/** The kit's small mono labels are written in lower case. */
const lowerCased = (children: ReactNode): ReactNode =>
  Children.map(children, (child) => (typeof child === 'string' ? child.toLowerCase() : child))

export interface EyebrowProps {
  children?: ReactNode
  color?: string
  style?: StyleProp<TextStyle>
}

export const Eyebrow = ({ children, color, style }: EyebrowProps) => (
  <Text style={[textStyles.eyebrow, color !== undefined && { color }, style]}>{lowerCased(children)}</Text>
)

const numerals = { md: textStyles.numeral, lg: textStyles.numeralLg, xl: textStyles.numeralXl }

export interface NumProps {
  children?: ReactNode
  size?: keyof typeof numerals
  color?: string
  numberOfLines?: number
  style?: StyleProp<TextStyle>
}

/** A figure. Where its lines are limited, phones shrink it before they cut it off: half an amount is a wrong amount. */
export const Num = ({ children, size = 'md', color, numberOfLines, style }: NumProps) => (
  <Text
    style={[numerals[size], color !== undefined && { color }, style]}
    numberOfLines={numberOfLines}
    adjustsFontSizeToFit={numberOfLines !== undefined}
    minimumFontScale={0.6}
  >
    {children}
  </Text>
)
