import { answerJobs } from '../../base/answer-jobs';
import { runFilterJob } from './filter-job';

/** The script of a worker that runs filters while the page goes on. */
answerJobs(runFilterJob, bytes => [bytes.buffer]);
