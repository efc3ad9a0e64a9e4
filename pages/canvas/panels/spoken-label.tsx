/** A short label for the eye, with the name that a field has when it is read aloud without its surroundings. */
export function SpokenLabel({ name, children }: { name: string; children: string }) {
  return (
    <>
      <span className="sr">{name}</span>
      <span aria-hidden="true">{children}</span>
    </>
  );
}
