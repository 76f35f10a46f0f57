import { Stack } from 'expo-router'
import { colors } from '@/components/ui/theme'

export default function AuthLayout() {
  return <Stack screenOptions={{ headerShown: false, contentStyle: { backgroundColor: colors.bgBase } }} />
}
