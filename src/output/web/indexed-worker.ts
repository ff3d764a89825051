import { answerJobs } from '../../base/answer-jobs';
import { encodeIndexed } from './encode-indexed';

/** The script of a worker that encodes pictures with few colours. */
answerJobs(encodeIndexed, file => [file.bytes.buffer, file.rgba.buffer]);
