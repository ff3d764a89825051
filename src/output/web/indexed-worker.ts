import { answerJobs } from '../../base/answer-jobs';
import { encodeIndexed } from './encode-indexed';

/** Worker script that encodes images with a limited palette. */
answerJobs(encodeIndexed, file => [file.bytes.buffer, file.rgba.buffer]);
