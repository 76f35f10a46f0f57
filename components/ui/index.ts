import './styles-when-used'

export { Button, Field, FilterPills, IconButton, UnderlineTabs } from './controls'
export { Loaded, LoadedScroll } from './loaded'
export { PullToRefresh } from './pull-to-refresh'
export { Header, KeyValue, LINE_TO_COME, Row, SectionLabel } from './rows'
export { Badge, EmptyState, ErrorState, Loading, Notice } from './states'
export { Card, GlassFill, GlassPane, Group, glassSurface, HeroLens, Rule, Screen } from './surfaces'
export { Eyebrow, Num } from './text'
