import { answerJobs } from '../../base/answer-jobs';
import { runTraceJob } from './trace-job';

/** Script of the worker that traces images in the background. */
answerJobs(runTraceJob);
