import { answerJobs } from '../../base/answer-jobs';
import { runTraceJob } from './trace-job';

/** The script of a worker that traces while the page goes on. */
answerJobs(runTraceJob);
