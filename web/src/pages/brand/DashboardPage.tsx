export { PlaceholderPage as DashboardPage } from '../PlaceholderPage.tsx'
