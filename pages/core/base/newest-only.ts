/**
 * For questions that overtake each other: only the answer to the newest counts. Call the result when a question is asked;
 * it gives the function that says whether its answer is still wanted.
 */
export function newestOnly(): () => () => boolean {
  let newest = 0;
  return () => {
    newest += 1;
    const own = newest;
    return () => own === newest;
  };
}
