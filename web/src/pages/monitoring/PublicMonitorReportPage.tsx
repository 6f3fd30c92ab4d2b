export { PlaceholderPage as PublicMonitorReportPage } from '../PlaceholderPage.tsx'
