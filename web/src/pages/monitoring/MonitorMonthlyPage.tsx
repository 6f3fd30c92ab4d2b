export { PlaceholderPage as MonitorMonthlyPage } from '../PlaceholderPage.tsx'
