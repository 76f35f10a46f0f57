import type { ComplianceRoute } from '@/domain/frame/house-frame-design'

const ROUTE_LABELS: Record<ComplianceRoute, string> = {
  'AS1684.2': 'AS 1684.2:2021 — timber framing, non-cyclonic (DTS)',
  'AS1684.3': 'AS 1684.3:2021 — timber framing, cyclonic (DTS)',
  'AS1684.4': 'AS 1684.4:2010 — simplified timber framing (DTS)',
  'NASH-2': 'NASH Standard Part 2 — residential steel framing (DTS)',
  engineer: 'Engineer design — AS/NZS 1170 + AS 1720.1 / AS/NZS 4600 (outside DTS tables)',
}

export const routeLabel = (route: ComplianceRoute): string => ROUTE_LABELS[route]
