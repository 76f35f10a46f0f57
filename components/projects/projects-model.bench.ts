import { projectFilters, shownProjects } from '@/components/projects/projects-model'
import { bench } from '@/scripts/bench'

const STATUSES = ['quoting', 'in_progress', 'completed', 'awarded']

const jobs = () =>
  Array.from({ length: 2_000 }, (_, at) => ({
    name: `House ${at}, Bayside Road`,
    status: STATUSES[at % STATUSES.length] ?? null,
    project_number: `HB-${at}`,
    address: `${at} Bayside Road, Wynnum QLD 4178`,
    client_name: `Client ${at}`,
    company: null,
  }))

bench('one more letter in the search of 2,000 jobs', jobs, (projects) => shownProjects(projects, 'live', 'bayside'))
bench('the counts of 2,000 jobs', jobs, projectFilters)
