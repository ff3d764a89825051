import { answerJobs } from '../../base/answer-jobs';
import { decodeHere, type Scan, type ScanPicture } from './scans';

/** The script of the worker that decodes scanned pictures. */
answerJobs<Scan, ScanPicture>(decodeHere, ({ data }) => [data.buffer]);
