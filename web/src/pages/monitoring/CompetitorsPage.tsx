export { PlaceholderPage as CompetitorsPage } from '../PlaceholderPage.tsx'
