/**
 * Describes a Postgres database to the compiler in the shape supabase-js takes as its type
 * parameter, so that table names, columns, joins and function arguments are checked where they are
 * used. Tables and views give their columns in three forms, for reading, inserting and updating,
 * plus the foreign keys that type joins; functions pair an argument object with a result. The
 * recursive JSON type stands in where a value has no fixed shape, so callers must narrow it before
 * reading a field. Nothing here exists at run time: editing a line changes no column, and a
 * mismatch with the database still compiles.
 */
export type Json = string | number | boolean | null | { [key: string]: Json | undefined } | Json[]

/**
 * Names are resolved by path, so `Database['public']['Tables']['bans']['Row']` is the type of one
 * ban as read. The keys are the literal database names and travel in requests as written, which is
 * why they stay in snake_case: renaming one for style makes the query ask for something the
 * database does not have.
 */
export type Database = {
  /**
   * The key is the schema name, and `public` is the one supabase-js uses when no other is chosen.
   * Tables in another schema would need a sibling key beside this one before the client could type
   * them.
   */
  public: {
    /**
     * `?` and `| null` mean different things in these shapes. `?` says the key may be left out of
     * a write, while `| null` says null itself is a legal value. A column such as `email?: string`
     * can therefore be omitted on insert but not set to null, and reading it back gives a plain
     * string.
     */
    Tables: {
      /**
       * Holds the advertiser's own details beside a nullable link to a sponsor, so a request can
       * exist before, or without, any row in `sponsors`. Code that follows the link has to handle
       * null.
       */
      ad_requests: {
        /**
         * A row as a full select returns it: each column is present, and null appears just where
         * the type says so. Dates and times are strings because JSON has no date type, so parse
         * them before doing arithmetic on them.
         */
        Row: {
          business: string
          contact_name: string
          created_at: string
          email: string
          id: string
          link_url: string
          logo: string
          notes: string
          phone: string
          placement: string
          preferred_start: string
          sponsor_id: string | null
          status: string
          tagline: string
          weeks: number
        }
        /**
         * Columns without `?` must be supplied. `{ business, contact_name, phone, preferred_start,
         * weeks }` is the smallest object that compiles; dropping `weeks` is a compile error,
         * while dropping `email` is not.
         */
        Insert: {
          business: string
          contact_name: string
          created_at?: string
          email?: string
          id?: string
          link_url?: string
          logo?: string
          notes?: string
          phone: string
          placement?: string
          preferred_start: string
          sponsor_id?: string | null
          status?: string
          tagline?: string
          weeks: number
        }
        /**
         * Each column is optional, so an update can name just what changes, and an omitted key
         * leaves its column alone. An empty object also compiles. Which rows are touched is
         * decided by the filter on the query and not by this object, so passing `id` here would
         * rewrite the id instead of selecting by it.
         */
        Update: {
          business?: string
          contact_name?: string
          created_at?: string
          email?: string
          id?: string
          link_url?: string
          logo?: string
          notes?: string
          phone?: string
          placement?: string
          preferred_start?: string
          sponsor_id?: string | null
          status?: string
          tagline?: string
          weeks?: number
        }
        /**
         * A foreign key is listed on the table that holds the column. supabase-js reads the entry
         * to type a join such as `select('*, sponsors(*)')`. With `isOneToOne: false`, many
         * requests may share one sponsor, so a join from here yields one sponsor or null, while a
         * join from `sponsors` back to this table yields an array.
         */
        Relationships: [
          { foreignKeyName: 'ad_requests_sponsor_id_fkey'; columns: ['sponsor_id']; isOneToOne: false; referencedRelation: 'sponsors'; referencedColumns: ['id'] },
        ]
      }
      /**
       * The row carries nothing except the user id, so the fact it records is its own existence. A
       * lookup that finds no row is an ordinary answer here, so query it in a way that accepts
       * zero rows.
       */
      admins: {
        Row: {
          user_id: string
        }
        Insert: {
          user_id: string
        }
        Update: {
          user_id?: string
        }
        /**
         * An empty tuple means no foreign key is declared to the client, so `user_id` cannot be
         * followed to `profiles` in a typed join. Fetch the profile with a second query on its id.
         * `hosts`, which has the same single column, does declare that link.
         */
        Relationships: []
      }
      /**
       * There is no id column, so a badge has to be addressed by filtering on both `month` and
       * `user_id`. Filtering a delete or an update on one of them alone can match several rows.
       */
      badges: {
        Row: {
          month: string
          user_id: string
        }
        Insert: {
          month: string
          user_id: string
        }
        Update: {
          month?: string
          user_id?: string
        }
        Relationships: []
      }
      /**
       * A ban needs just a `user_id` to be inserted; reason, end and issuer may all be left out.
       */
      bans: {
        Row: {
          banned_by: string | null
          id: string
          reason: string
          /**
           * Null means no end is stored, and SQL comparisons with null are not true. A filter such
           * as `until` greater than now therefore skips these rows, so a query for bans in force
           * must test for null as a separate case.
           */
          until: string | null
          user_id: string
        }
        Insert: {
          banned_by?: string | null
          id?: string
          reason?: string
          until?: string | null
          user_id: string
        }
        Update: {
          banned_by?: string | null
          id?: string
          reason?: string
          until?: string | null
          user_id?: string
        }
        Relationships: []
      }
      /**
       * Day and month are nullable independently of each other and of `enabled`, so the type
       * permits `enabled: true` with both parts null, or a day without a month. Check both parts
       * before building a date from them. No year is kept in this table.
       */
      birthday_preferences: {
        Row: {
          birth_day: number | null
          birth_month: number | null
          enabled: boolean
          user_id: string
        }
        Insert: {
          birth_day?: number | null
          birth_month?: number | null
          enabled?: boolean
          user_id: string
        }
        Update: {
          birth_day?: number | null
          birth_month?: number | null
          enabled?: boolean
          user_id?: string
        }
        /**
         * `isOneToOne: true` says a profile has at most one row here. A join from `profiles` is
         * then typed as a single object or null instead of an array, so callers should test for
         * null and not for a length of zero.
         */
        Relationships: [
          { foreignKeyName: 'birthday_preferences_user_id_fkey'; columns: ['user_id']; isOneToOne: true; referencedRelation: 'profiles'; referencedColumns: ['id'] },
        ]
      }
      /**
       * The word is the whole row and there is no separate id, so filters go by the text itself.
       * Correcting an entry means either updating `word` where it equals the old text, or deleting
       * and inserting.
       */
      blocked_words: {
        Row: {
          word: string
        }
        Insert: {
          word: string
        }
        Update: {
          word?: string
        }
        Relationships: []
      }
      /**
       * Each column is required on insert, points included, so the writer must work out the score
       * beforehand; the type offers no omission for the database to fill. Changing
       * `prize_settings` or another table does not alter points already stored here.
       */
      challenge_awards: {
        Row: {
          challenge_id: string
          place: number
          points: number
          user_id: string
        }
        Insert: {
          challenge_id: string
          place: number
          points: number
          user_id: string
        }
        Update: {
          challenge_id?: string
          place?: number
          points?: number
          user_id?: string
        }
        Relationships: [
          { foreignKeyName: 'challenge_awards_challenge_id_fkey'; columns: ['challenge_id']; isOneToOne: false; referencedRelation: 'challenges'; referencedColumns: ['id'] },
        ]
      }
      /**
       * One table serves entries of different kinds, with text, photo, video and poll answer side
       * by side. An insert compiles with `challenge_id` alone, and the compiler does not relate
       * the filled column to the challenge's `entry_type`, so the code that submits an entry has
       * to choose the right column.
       */
      challenge_entries: {
        Row: {
          author_id: string
          body: string
          challenge_id: string
          created_at: string
          id: string
          photo: string | null
          /**
           * A poll answer is kept as a number and not as the option's text. Test it against null
           * and not by truthiness, because 0 is a legal number and would otherwise be taken for no
           * answer.
           */
          poll_choice: number | null
          status: string
          video_url: string | null
        }
        Insert: {
          /**
           * Optional on insert although a read returns a non-null string, so the client need not
           * state who is writing. The same pattern appears on other tables that members write to,
           * such as `likes`, `threads` and `chat_messages`.
           */
          author_id?: string
          body?: string
          challenge_id: string
          created_at?: string
          id?: string
          photo?: string | null
          poll_choice?: number | null
          status?: string
          video_url?: string | null
        }
        Update: {
          author_id?: string
          body?: string
          challenge_id?: string
          created_at?: string
          id?: string
          photo?: string | null
          poll_choice?: number | null
          status?: string
          video_url?: string | null
        }
        Relationships: [
          { foreignKeyName: 'challenge_entries_challenge_id_fkey'; columns: ['challenge_id']; isOneToOne: false; referencedRelation: 'challenges'; referencedColumns: ['id'] },
        ]
      }
      /**
       * Both the challenge and the entry are stored, each with its own foreign key. Take
       * `challenge_id` from the entry being voted for, so that the two values describe the same
       * challenge; the types see two unrelated strings. `voter_id` may be omitted.
       */
      challenge_votes: {
        Row: {
          challenge_id: string
          entry_id: string
          voter_id: string
        }
        Insert: {
          challenge_id: string
          entry_id: string
          voter_id?: string
        }
        Update: {
          challenge_id?: string
          entry_id?: string
          voter_id?: string
        }
        Relationships: [
          { foreignKeyName: 'challenge_votes_challenge_id_fkey'; columns: ['challenge_id']; isOneToOne: false; referencedRelation: 'challenges'; referencedColumns: ['id'] },
          { foreignKeyName: 'challenge_votes_entry_id_fkey'; columns: ['entry_id']; isOneToOne: false; referencedRelation: 'challenge_entries'; referencedColumns: ['id'] },
        ]
      }
      /**
       * Two pairs of times live here: `opens_at` and `closes_at`, which an insert may omit, and
       * `starts_on` and `ends_on`, which it must supply. They are separate columns, so moving one
       * pair in an update leaves the other where it was.
       */
      challenges: {
        Row: {
          closes_at: string
          description: string
          ends_on: string
          entry_type: string
          id: string
          opens_at: string
          /**
           * Not nullable, so a challenge without options reads as an array and can be mapped or
           * measured without a null check. An update replaces the whole array: to add a third
           * option to two existing ones, send all three.
           */
          poll_options: string[]
          rules: string
          starts_on: string
          title: string
          /**
           * Null is the state in which no confirmation time is stored, so test for null instead of
           * comparing dates. `confirm_challenge_winners` below takes the challenge id and is the
           * declared call for confirming.
           */
          winners_confirmed_at: string | null
        }
        Insert: {
          closes_at?: string
          description?: string
          ends_on: string
          entry_type: string
          id?: string
          opens_at?: string
          poll_options?: string[]
          rules?: string
          starts_on: string
          title: string
          winners_confirmed_at?: string | null
        }
        Update: {
          closes_at?: string
          description?: string
          ends_on?: string
          entry_type?: string
          id?: string
          opens_at?: string
          poll_options?: string[]
          rules?: string
          starts_on?: string
          title?: string
          winners_confirmed_at?: string | null
        }
        Relationships: []
      }
      /**
       * A membership is its own row with an id, linked to both the group and the profile. Through
       * the two foreign keys one select can join from a group to its member rows and on to each
       * profile.
       */
      chat_group_members: {
        Row: {
          group_id: string
          id: string
          user_id: string
        }
        Insert: {
          group_id: string
          id?: string
          user_id?: string
        }
        Update: {
          group_id?: string
          id?: string
          user_id?: string
        }
        Relationships: [
          { foreignKeyName: 'chat_group_members_group_id_fkey'; columns: ['group_id']; isOneToOne: false; referencedRelation: 'chat_groups'; referencedColumns: ['id'] },
          { foreignKeyName: 'chat_group_members_user_id_fkey'; columns: ['user_id']; isOneToOne: false; referencedRelation: 'profiles'; referencedColumns: ['id'] },
        ]
      }
      /**
       * A group has two identifiers. `chat_group_members` points at `id`, while `chat_messages`
       * points at `slug`, so code that handles both must carry both and not swap them: they are
       * plain strings and the compiler cannot tell them apart.
       */
      chat_groups: {
        Row: {
          /**
           * Being archived is recorded as a time and not as a flag, with null for a group that is
           * not archived. `chat_group_cards` returns the same matter as a boolean named
           * `archived`, so the two results need different tests.
           */
          archived_at: string | null
          blurb: string | null
          colour: string
          id: string
          is_placeholder: boolean
          kind: string
          name: string
          slug: string
        }
        Insert: {
          archived_at?: string | null
          blurb?: string | null
          colour?: string
          id?: string
          is_placeholder?: boolean
          kind?: string
          name: string
          /**
           * May be omitted on insert, so the slug in use is not known from the object that was
           * sent. Select the row back after inserting before posting to the group, because
           * messages refer to the group by this value.
           */
          slug?: string
        }
        Update: {
          archived_at?: string | null
          blurb?: string | null
          colour?: string
          id?: string
          is_placeholder?: boolean
          kind?: string
          name?: string
          slug?: string
        }
        Relationships: []
      }
      /**
       * A message row holds text and no attachment column, and unlike `threads` and `replies` it
       * has no `edited_at`, so an update to `body` leaves no edit time in the row.
       */
      chat_messages: {
        Row: {
          author_id: string
          body: string
          created_at: string
          id: string
          room: string
        }
        Insert: {
          author_id?: string
          body: string
          created_at?: string
          id?: string
          room: string
        }
        Update: {
          author_id?: string
          body?: string
          created_at?: string
          id?: string
          room?: string
        }
        /**
         * The referenced column is `slug`, not `id`. For a group with id `g1` and slug `market`, a
         * message must be written with `room: 'market'`; writing `room: 'g1'` compiles, since both
         * are strings, but breaks the foreign key.
         */
        Relationships: [
          { foreignKeyName: 'chat_messages_room_fkey'; columns: ['room']; isOneToOne: false; referencedRelation: 'chat_groups'; referencedColumns: ['slug'] },
        ]
      }
      /**
       * Unlike a ban, a mute must have an end: `until` is required on insert and not nullable on
       * read. A comparison with the current time is therefore enough to tell whether it still
       * runs, with no separate null case.
       */
      chat_mutes: {
        Row: {
          id: string
          muted_by: string | null
          until: string
          user_id: string
        }
        Insert: {
          id?: string
          muted_by?: string | null
          until: string
          user_id: string
        }
        Update: {
          id?: string
          muted_by?: string | null
          until?: string
          user_id?: string
        }
        Relationships: []
      }
      /**
       * Holds just the message and the reporter, with no reason and no resolved state. The more
       * general `reports` table has those columns, so a screen listing both has to cope with the
       * fields missing here.
       */
      chat_reports: {
        Row: {
          id: string
          message_id: string
          reporter_id: string
        }
        Insert: {
          id?: string
          message_id: string
          reporter_id?: string
        }
        Update: {
          id?: string
          message_id?: string
          reporter_id?: string
        }
        Relationships: [
          { foreignKeyName: 'chat_reports_message_id_fkey'; columns: ['message_id']; isOneToOne: false; referencedRelation: 'chat_messages'; referencedColumns: ['id'] },
        ]
      }
      /**
       * An insert needs nothing but `user_id`. The text columns are not nullable, so an unanswered
       * question is not reported as null and a `??` fallback on them would never apply; test for
       * an empty string instead.
       */
      family_profiles: {
        Row: {
          ancestral_compound: string
          ancestral_quarter: string
          country_of_residence: string
          /**
           * A boolean without null, so it can be tested directly. It is optional on insert; code
           * that depends on a particular setting should send the value explicitly and not rely on
           * what the database fills in.
           */
          discoverable: boolean
          family_oriki: string
          family_surname: string
          father_family_name: string
          grandfather_name: string
          grandmother_name: string
          great_grandfather_name: string
          great_grandmother_name: string
          mother_maiden_name: string
          user_id: string
        }
        Insert: {
          ancestral_compound?: string
          ancestral_quarter?: string
          country_of_residence?: string
          discoverable?: boolean
          family_oriki?: string
          family_surname?: string
          father_family_name?: string
          grandfather_name?: string
          grandmother_name?: string
          great_grandfather_name?: string
          great_grandmother_name?: string
          mother_maiden_name?: string
          user_id: string
        }
        Update: {
          ancestral_compound?: string
          ancestral_quarter?: string
          country_of_residence?: string
          discoverable?: boolean
          family_oriki?: string
          family_surname?: string
          father_family_name?: string
          grandfather_name?: string
          grandmother_name?: string
          great_grandfather_name?: string
          great_grandmother_name?: string
          mother_maiden_name?: string
          user_id?: string
        }
        Relationships: [
          { foreignKeyName: 'family_profiles_user_id_fkey'; columns: ['user_id']; isOneToOne: true; referencedRelation: 'profiles'; referencedColumns: ['id'] },
        ]
      }
      /**
       * A link between two profiles with a direction: one side is the requester, the other the
       * relative. To find a member's links in both directions, match the id against either column,
       * since a filter on one of them misses the links the other person started.
       */
      family_relationships: {
        Row: {
          created_at: string
          id: string
          relationship: string
          relative_id: string
          requester_id: string
          status: string
        }
        Insert: {
          created_at?: string
          id?: string
          relationship?: string
          relative_id: string
          requester_id: string
          status?: string
        }
        Update: {
          created_at?: string
          id?: string
          relationship?: string
          relative_id?: string
          requester_id?: string
          status?: string
        }
        /**
         * Both foreign keys lead to `profiles`, so a bare `profiles(*)` join is ambiguous. Name
         * the constraint to pick the side, as in
         * `profiles!family_relationships_relative_id_fkey(*)`. Renaming a constraint in the
         * database breaks such queries.
         */
        Relationships: [
          { foreignKeyName: 'family_relationships_relative_id_fkey'; columns: ['relative_id']; isOneToOne: false; referencedRelation: 'profiles'; referencedColumns: ['id'] },
          { foreignKeyName: 'family_relationships_requester_id_fkey'; columns: ['requester_id']; isOneToOne: false; referencedRelation: 'profiles'; referencedColumns: ['id'] },
        ]
      }
      /**
       * Row presence is again the whole record, but here the link to `profiles` is declared and
       * one-to-one, so hosts can be listed with their profile details in one select.
       */
      hosts: {
        Row: {
          user_id: string
        }
        Insert: {
          user_id: string
        }
        Update: {
          user_id?: string
        }
        Relationships: [
          { foreignKeyName: 'hosts_user_id_fkey'; columns: ['user_id']; isOneToOne: true; referencedRelation: 'profiles'; referencedColumns: ['id'] },
        ]
      }
      /**
       * A like belongs to a thread; there is no column for a reply. No total is stored here or on
       * `threads`, so a count has to come from counting rows or from a function.
       */
      likes: {
        Row: {
          created_at: string
          id: string
          thread_id: string
          user_id: string
        }
        Insert: {
          created_at?: string
          id?: string
          thread_id: string
          user_id?: string
        }
        Update: {
          created_at?: string
          id?: string
          thread_id?: string
          user_id?: string
        }
        Relationships: [
          { foreignKeyName: 'likes_thread_id_fkey'; columns: ['thread_id']; isOneToOne: false; referencedRelation: 'threads'; referencedColumns: ['id'] },
        ]
      }
      /**
       * A comment belongs to a live session by foreign key. The author has no declared link, so a
       * typed join cannot bring in the display name; collect the `author_id` values and read
       * `profiles` separately.
       */
      live_comments: {
        Row: {
          author_id: string
          body: string
          created_at: string
          id: string
          session_id: string
        }
        Insert: {
          author_id?: string
          body: string
          created_at?: string
          id?: string
          session_id: string
        }
        Update: {
          author_id?: string
          body?: string
          created_at?: string
          id?: string
          session_id?: string
        }
        Relationships: [
          { foreignKeyName: 'live_comments_session_id_fkey'; columns: ['session_id']; isOneToOne: false; referencedRelation: 'live_sessions'; referencedColumns: ['id'] },
        ]
      }
      /**
       * There is no id, so a raised hand is addressed by session and user together. Include both
       * in the filter of an update: `user_id` alone could also match the same member's hand in
       * another session.
       */
      live_hands: {
        Row: {
          question: string
          raised_at: string
          session_id: string
          status: string
          user_id: string
        }
        Insert: {
          question?: string
          raised_at?: string
          session_id: string
          status?: string
          user_id?: string
        }
        Update: {
          question?: string
          raised_at?: string
          session_id?: string
          status?: string
          user_id?: string
        }
        Relationships: [
          { foreignKeyName: 'live_hands_session_id_fkey'; columns: ['session_id']; isOneToOne: false; referencedRelation: 'live_sessions'; referencedColumns: ['id'] },
        ]
      }
      /**
       * Scoped to one session and without an end time, in contrast to `chat_mutes`. The row
       * therefore cannot expire by comparison with the clock; lifting the mute means deleting it.
       */
      live_mutes: {
        Row: {
          id: string
          session_id: string
          user_id: string
        }
        Insert: {
          id?: string
          session_id: string
          user_id: string
        }
        Update: {
          id?: string
          session_id?: string
          user_id?: string
        }
        Relationships: [
          { foreignKeyName: 'live_mutes_session_id_fkey'; columns: ['session_id']; isOneToOne: false; referencedRelation: 'live_sessions'; referencedColumns: ['id'] },
        ]
      }
      /**
       * `starts_at` is required and `started_at` is nullable. They differ by one letter pair and
       * are easy to confuse: a session may have a `starts_at` value while `started_at` is still
       * null, so using the latter for sorting or display needs a null check.
       */
      live_sessions: {
        Row: {
          description: string
          host_id: string
          id: string
          mode: string
          next_meeting_at: string | null
          recording: boolean
          started_at: string | null
          starts_at: string
          /**
           * Typed as a plain string, like the other status columns in these tables, because no
           * database enum is declared. The compiler accepts a misspelt status, so keep the
           * accepted words in one shared constant and compare against that.
           */
          status: string
          stream: string
          summary: string
          title: string
          youtube_id: string | null
        }
        Insert: {
          description?: string
          host_id?: string
          id?: string
          mode?: string
          next_meeting_at?: string | null
          recording?: boolean
          started_at?: string | null
          starts_at: string
          status?: string
          stream?: string
          summary?: string
          title: string
          youtube_id?: string | null
        }
        Update: {
          description?: string
          host_id?: string
          id?: string
          mode?: string
          next_meeting_at?: string | null
          recording?: boolean
          started_at?: string | null
          starts_at?: string
          status?: string
          stream?: string
          summary?: string
          title?: string
          youtube_id?: string | null
        }
        Relationships: []
      }
      /**
       * Unread is represented by a null `read_at`. Listing unread notices is an `is null` filter,
       * and marking one read means writing a time, which also keeps when it happened.
       */
      member_notices: {
        Row: {
          body: string
          created_at: string
          id: string
          read_at: string | null
          title: string
          user_id: string
        }
        Insert: {
          body?: string
          created_at?: string
          id?: string
          read_at?: string | null
          title: string
          user_id: string
        }
        Update: {
          body?: string
          created_at?: string
          id?: string
          read_at?: string | null
          title?: string
          user_id?: string
        }
        Relationships: []
      }
      /**
       * Kept apart from `profiles`, with the phone number and date of birth here and the display
       * name and avatar there. No foreign key is declared between them, so there is no typed join:
       * read one by `user_id` and the other by `id`.
       */
      members: {
        Row: {
          account_type: string
          age_group: string
          business_name: string
          celebration_gender: string
          date_of_birth: string | null
          full_name: string
          phone: string
          quarter: string | null
          /**
           * Null until an acceptance time is stored, so a truthiness test works as the check for
           * whether the rules were accepted. Writing the time again on a later visit would
           * overwrite the earlier one.
           */
          rules_accepted_at: string | null
          updated_at: string
          user_id: string
        }
        Insert: {
          account_type?: string
          age_group: string
          business_name?: string
          celebration_gender?: string
          date_of_birth?: string | null
          full_name: string
          phone: string
          quarter?: string | null
          rules_accepted_at?: string | null
          updated_at?: string
          user_id: string
        }
        Update: {
          account_type?: string
          age_group?: string
          business_name?: string
          celebration_gender?: string
          date_of_birth?: string | null
          full_name?: string
          phone?: string
          quarter?: string | null
          rules_accepted_at?: string | null
          updated_at?: string
          user_id?: string
        }
        Relationships: []
      }
      /**
       * Actor and target are both nullable, so an entry can exist without naming either person.
       * Code that shows the log needs a fallback label where it would otherwise look up a profile
       * by null.
       */
      mod_log: {
        Row: {
          action: string
          actor_id: string | null
          created_at: string
          details: string | null
          id: number
          target_user: string | null
        }
        Insert: {
          action: string
          actor_id?: string | null
          created_at?: string
          details?: string | null
          /**
           * `never` on an optional key means no value can be given, so passing an id is a compile
           * error. This is how an identity column that the database always generates is expressed;
           * the number is available on the row read back.
           */
          id?: never
          target_user?: string | null
        }
        Update: {
          action?: string
          actor_id?: string | null
          created_at?: string
          details?: string | null
          id?: never
          target_user?: string | null
        }
        Relationships: []
      }
      /**
       * The flag carries its own clearing: `cleared_at` is null while it stands, and `clear_note`
       * may still be null afterwards, so judge by the time and not by the note. `id` is a number,
       * which is why `clear_prize_flag` takes `p_flag` as a number.
       */
      prize_flags: {
        Row: {
          clear_note: string | null
          cleared_at: string | null
          created_at: string
          details: string
          id: number
          month: string
          reason: string
          user_id: string
        }
        Insert: {
          clear_note?: string | null
          cleared_at?: string | null
          created_at?: string
          details: string
          id?: never
          month: string
          reason: string
          user_id: string
        }
        Update: {
          clear_note?: string | null
          cleared_at?: string | null
          created_at?: string
          details?: string
          id?: never
          month?: string
          reason?: string
          user_id?: string
        }
        Relationships: []
      }
      /**
       * `post_id` points at `threads`, since a post in these tables is a thread row. It is
       * nullable, and so is `email_status`, so a run can be on record with neither a post nor an
       * email result.
       */
      prize_runs: {
        Row: {
          email_status: string | null
          month: string
          post_id: string | null
          ran_at: string
          summary: string
        }
        Insert: {
          email_status?: string | null
          month: string
          post_id?: string | null
          ran_at?: string
          summary?: string
        }
        Update: {
          email_status?: string | null
          month?: string
          post_id?: string | null
          ran_at?: string
          summary?: string
        }
        Relationships: [
          { foreignKeyName: 'prize_runs_post_id_fkey'; columns: ['post_id']; isOneToOne: false; referencedRelation: 'threads'; referencedColumns: ['id'] },
        ]
      }
      /**
       * One amount per listed place, with no month column, so these are current settings and not a
       * history. An amount that must survive a later change has to be copied elsewhere;
       * `prize_payout_list` returns its own `amount` with each payout.
       */
      prize_settings: {
        Row: {
          amount: number
          place: number
        }
        Insert: {
          amount: number
          place: number
        }
        Update: {
          amount?: number
          place?: number
        }
        Relationships: []
      }
      /**
       * The row other tables join to for a member, by `id`. It lists no relationships of its own
       * because a foreign key is declared by the table that holds the column; joins from here
       * still work through the entries on tables such as `hosts`.
       */
      profiles: {
        Row: {
          area: string
          avatar_path: string | null
          created_at: string
          display_name: string
          id: string
          interests: string[]
          verified: boolean
        }
        Insert: {
          area?: string
          avatar_path?: string | null
          created_at?: string
          display_name: string
          /**
           * Required here, unlike on the other tables with an `id`, because the profile's id must
           * be the member's existing id. Inventing a fresh one would leave `user_id` values
           * elsewhere pointing at a different person.
           */
          id: string
          interests?: string[]
          verified?: boolean
        }
        Update: {
          area?: string
          avatar_path?: string | null
          created_at?: string
          display_name?: string
          id?: string
          interests?: string[]
          verified?: boolean
        }
        Relationships: []
      }
      /**
       * `endpoint`, `p256dh` and `auth` are the three parts of a browser's Web Push subscription.
       * A sender needs all of them together, the address and the two keys used to encrypt the
       * message, so replace them as a set when the browser issues a new subscription.
       */
      push_subscriptions: {
        Row: {
          auth: string
          created_at: string
          endpoint: string
          id: string
          p256dh: string
          ua: string
          user_id: string
          want_activity: boolean
          want_chat: boolean
          want_daily: boolean
          want_groups: boolean
          want_hands: boolean
        }
        Insert: {
          auth: string
          created_at?: string
          endpoint: string
          id?: string
          p256dh: string
          ua?: string
          user_id: string
          want_activity?: boolean
          /**
           * Chat and daily must be chosen on insert, while the activity, groups and hands switches
           * may be omitted. An insert that leaves those three out takes whatever the database
           * supplies, so read the row back before showing the switches to the member.
           */
          want_chat: boolean
          want_daily: boolean
          want_groups?: boolean
          want_hands?: boolean
        }
        Update: {
          auth?: string
          created_at?: string
          endpoint?: string
          id?: string
          p256dh?: string
          ua?: string
          user_id?: string
          want_activity?: boolean
          want_chat?: boolean
          want_daily?: boolean
          want_groups?: boolean
          want_hands?: boolean
        }
        /**
         * `isOneToOne: false` lets a member hold several subscriptions, for instance one for a
         * phone and one for a laptop. Sending to a member means looping over the rows, and
         * removing a dead one should filter by `endpoint` or `id`, not by `user_id`.
         */
        Relationships: [
          { foreignKeyName: 'push_subscriptions_user_id_fkey'; columns: ['user_id']; isOneToOne: false; referencedRelation: 'profiles'; referencedColumns: ['id'] },
        ]
      }
      /**
       * A reply needs just its `thread_id` to be inserted, since the body may be omitted, for
       * example when a reply consists of images. Code that renders replies should cope with a body
       * that holds no text.
       */
      replies: {
        Row: {
          author_id: string
          body: string
          created_at: string
          edited_at: string | null
          id: string
          images: string[]
          /**
           * Null marks a reply made directly to the thread. Otherwise it names another reply, so a
           * tree is built by grouping rows on this value, starting from the null group.
           * `thread_id` is stored on nested replies as well, so one filter fetches the whole
           * discussion.
           */
          parent_id: string | null
          status: string
          thread_id: string
        }
        Insert: {
          author_id?: string
          body?: string
          created_at?: string
          edited_at?: string | null
          id?: string
          images?: string[]
          parent_id?: string | null
          status?: string
          thread_id: string
        }
        Update: {
          author_id?: string
          body?: string
          created_at?: string
          edited_at?: string | null
          id?: string
          images?: string[]
          parent_id?: string | null
          status?: string
          thread_id?: string
        }
        /**
         * The first key points back at this same table, so a join through it is a self-join and
         * should name the constraint to make the direction clear. The second leads to the thread.
         */
        Relationships: [
          { foreignKeyName: 'replies_parent_id_fkey'; columns: ['parent_id']; isOneToOne: false; referencedRelation: 'replies'; referencedColumns: ['id'] },
          { foreignKeyName: 'replies_thread_id_fkey'; columns: ['thread_id']; isOneToOne: false; referencedRelation: 'threads'; referencedColumns: ['id'] },
        ]
      }
      /**
       * The reported thing is given by `target_type` and `target_id` together. No single foreign
       * key can cover several kinds of target, so none is listed, and the reader has to branch on
       * the type before knowing which table to query with the id.
       */
      reports: {
        Row: {
          created_at: string
          details: string
          id: string
          reason: string
          reporter_id: string
          /**
           * Open reports have null here. Time and resolver are independent nullable columns, so an
           * update that closes a report should write both at once, or the row will show a
           * resolution without saying who made it.
           */
          resolved_at: string | null
          resolved_by: string | null
          target_id: string
          target_type: string
        }
        Insert: {
          created_at?: string
          details?: string
          id?: string
          reason: string
          reporter_id?: string
          resolved_at?: string | null
          resolved_by?: string | null
          target_id: string
          target_type: string
        }
        Update: {
          created_at?: string
          details?: string
          id?: string
          reason?: string
          reporter_id?: string
          resolved_at?: string | null
          resolved_by?: string | null
          target_id?: string
          target_type?: string
        }
        Relationships: []
      }
      /**
       * One running total per sponsor, as the one-to-one key shows. An update writes a finished
       * number, not an increase: if two callers both read 5 and both write 6, the total is 6 and
       * one click is lost. `record_sponsor_click` takes just the sponsor id, so callers need not
       * handle the number.
       */
      sponsor_clicks: {
        Row: {
          clicks: number
          sponsor_id: string
        }
        Insert: {
          clicks?: number
          sponsor_id: string
        }
        Update: {
          clicks?: number
          sponsor_id?: string
        }
        Relationships: [
          { foreignKeyName: 'sponsor_clicks_sponsor_id_fkey'; columns: ['sponsor_id']; isOneToOne: true; referencedRelation: 'sponsors'; referencedColumns: ['id'] },
        ]
      }
      /**
       * Whether a sponsor is current depends on several columns: the `starts_on` and `ends_on`
       * range, both required, and the separate `paused` flag. A query that checks the dates alone
       * would still return a paused sponsor.
       */
      sponsors: {
        Row: {
          created_at: string
          ends_on: string
          id: string
          link_url: string
          logo: string
          name: string
          paused: boolean
          placement: string
          starts_on: string
          tagline: string
        }
        Insert: {
          created_at?: string
          ends_on: string
          id?: string
          link_url?: string
          logo?: string
          name: string
          paused?: boolean
          placement?: string
          starts_on: string
          tagline?: string
        }
        Update: {
          created_at?: string
          ends_on?: string
          id?: string
          link_url?: string
          logo?: string
          name?: string
          paused?: boolean
          placement?: string
          starts_on?: string
          tagline?: string
        }
        Relationships: []
      }
      /**
       * Role and user form the whole row, without an id. Nothing in the type limits a member to
       * one role, so read the roles as a list and include `role` in the filter when removing one.
       */
      staff_roles: {
        Row: {
          role: string
          user_id: string
        }
        Insert: {
          role: string
          user_id: string
        }
        Update: {
          role?: string
          user_id?: string
        }
        Relationships: []
      }
      /**
       * One table covers several kinds of event. `kind` is required, while the live, reply and
       * thread ids are each nullable, so a link can be built only after checking which of them is
       * set. `title` is stored with the notice, so it can be shown without a join.
       */
      tav_activity_notifications: {
        Row: {
          created_at: string
          id: string
          kind: string
          live_id: string | null
          read_at: string | null
          recipient_id: string
          reply_id: string | null
          thread_id: string | null
          title: string
        }
        Insert: {
          created_at?: string
          id?: string
          kind: string
          live_id?: string | null
          read_at?: string | null
          recipient_id: string
          reply_id?: string | null
          thread_id?: string | null
          title: string
        }
        Update: {
          created_at?: string
          id?: string
          kind?: string
          live_id?: string | null
          read_at?: string | null
          recipient_id?: string
          reply_id?: string | null
          thread_id?: string | null
          title?: string
        }
        /**
         * Reply and thread can be joined; `live_id` has no entry, so the session behind it must be
         * fetched with a separate query on `live_sessions`.
         */
        Relationships: [
          { foreignKeyName: 'tav_activity_notifications_reply_id_fkey'; columns: ['reply_id']; isOneToOne: false; referencedRelation: 'replies'; referencedColumns: ['id'] },
          { foreignKeyName: 'tav_activity_notifications_thread_id_fkey'; columns: ['thread_id']; isOneToOne: false; referencedRelation: 'threads'; referencedColumns: ['id'] },
        ]
      }
      /**
       * Holds a number of changes for a day and no detail about them. A client can keep the last
       * number it saw and reload when the new one differs: having seen 3, a value of 4 means
       * something changed.
       */
      tav_birthday_news: {
        Row: {
          changes: number
          day: string
        }
        Insert: {
          changes?: number
          day: string
        }
        Update: {
          changes?: number
          day?: string
        }
        Relationships: []
      }
      /**
       * The same counting idea keyed by `about` instead of by day, with a time beside the number.
       * Compare the value under the same `about` key, since counters of different subjects say
       * nothing about each other.
       */
      tav_calendar_news: {
        Row: {
          about: string
          at: string
          changes: number
        }
        Insert: {
          about: string
          at?: string
          changes?: number
        }
        Update: {
          about?: string
          at?: string
          changes?: number
        }
        Relationships: []
      }
      /**
       * `thread_id` is read together with `scope`, and both are required. No foreign key is
       * declared, so do not assume that the id belongs to the `threads` table; keep the pair
       * together when opening the conversation or clearing its notices.
       */
      tav_chat_notifications: {
        Row: {
          created_at: string
          id: string
          kind: string
          read_at: string | null
          recipient_id: string
          scope: string
          thread_id: string
          title: string
        }
        Insert: {
          created_at?: string
          id?: string
          kind: string
          read_at?: string | null
          recipient_id: string
          scope: string
          thread_id: string
          title: string
        }
        Update: {
          created_at?: string
          id?: string
          kind?: string
          read_at?: string | null
          recipient_id?: string
          scope?: string
          thread_id?: string
          title?: string
        }
        Relationships: []
      }
      /**
       * The title is copied into the notice, so a list needs no lookup of the video. `video_id`
       * has no declared relationship, which leaves a separate query as the way to reach anything
       * more about it.
       */
      tav_creator_review_notifications: {
        Row: {
          created_at: string
          id: string
          read_at: string | null
          recipient_id: string
          title: string
          video_id: string
        }
        Insert: {
          created_at?: string
          id?: string
          read_at?: string | null
          recipient_id: string
          title: string
          video_id: string
        }
        Update: {
          created_at?: string
          id?: string
          read_at?: string | null
          recipient_id?: string
          title?: string
          video_id?: string
        }
        Relationships: []
      }
      /**
       * `last_seen` is nullable and separate from `status`, so a show can have a status before any
       * sighting is stored. Comparing its age with the clock needs a null case first.
       */
      tav_dj_shows: {
        Row: {
          created_at: string
          description: string
          host_id: string
          id: string
          last_seen: string | null
          status: string
          title: string
        }
        Insert: {
          created_at?: string
          description?: string
          host_id: string
          id?: string
          last_seen?: string | null
          status?: string
          title: string
        }
        Update: {
          created_at?: string
          description?: string
          host_id?: string
          id?: string
          last_seen?: string | null
          status?: string
          title?: string
        }
        Relationships: []
      }
      /**
       * A bookmark is just the pair of entry and user, both required on insert, in contrast to
       * `likes`, where the user may be omitted. Removing one must filter on both columns so that
       * other members' bookmarks of the same entry stay.
       */
      tav_heritage_bookmarks: {
        Row: {
          entry_id: string
          user_id: string
        }
        Insert: {
          entry_id: string
          user_id: string
        }
        Update: {
          entry_id?: string
          user_id?: string
        }
        Relationships: []
      }
      /**
       * Uses a boolean `resolved` where the general `reports` table uses a nullable time. Open
       * reports are found with `resolved` equal to false, and the row does not keep when or by
       * whom it was settled.
       */
      tav_heritage_reports: {
        Row: {
          created_at: string
          entry_id: string
          id: string
          reason: string
          resolved: boolean
          user_id: string
        }
        Insert: {
          created_at?: string
          entry_id: string
          id?: string
          reason: string
          resolved?: boolean
          user_id: string
        }
        Update: {
          created_at?: string
          entry_id?: string
          id?: string
          reason?: string
          resolved?: boolean
          user_id?: string
        }
        Relationships: []
      }
      /**
       * `id` and `request_id` are two different optional strings on insert. Do not use one in
       * place of the other: both compile wherever a string is wanted, so a mix-up shows as a query
       * that finds nothing.
       */
      tav_live_requests: {
        Row: {
          created_at: string
          id: string
          reason: string
          request_id: string
          review_note: string
          status: string
          updated_at: string
          /**
           * Null while no use is recorded, independent of `status`. A reader deciding whether a
           * request can still be used therefore needs both columns and not the status word alone.
           */
          used_at: string | null
          user_id: string
        }
        Insert: {
          created_at?: string
          id?: string
          reason: string
          request_id?: string
          review_note?: string
          status?: string
          updated_at?: string
          used_at?: string | null
          user_id: string
        }
        Update: {
          created_at?: string
          id?: string
          reason?: string
          request_id?: string
          review_note?: string
          status?: string
          updated_at?: string
          used_at?: string | null
          user_id?: string
        }
        Relationships: [
          { foreignKeyName: 'tav_live_requests_user_id_fkey'; columns: ['user_id']; isOneToOne: false; referencedRelation: 'profiles'; referencedColumns: ['id'] },
        ]
      }
      /**
       * A listing has a `status` and a separate `taken_down` flag. They can be changed
       * independently, so a query for visible items must consider both; setting the status back
       * does not by itself clear the flag.
       */
      tav_market_items: {
        Row: {
          business_name: string
          category: string
          condition: string
          created_at: string
          currency: string
          details: string
          /**
           * Free-form JSON, so the compiler knows nothing about its keys. Narrow it to an object
           * before reading, because a string, number, array or null would satisfy the type equally
           * well.
           */
          export_details: Json
          id: string
          images: string[]
          international: boolean
          location: string
          minimum_order: number | null
          phone: string
          /**
           * Null means no price is given, which differs from a price of 0. Use an explicit null
           * test: `if (price)` would treat a free item as unpriced. The number means little
           * without `currency` and `unit` from the same row.
           */
          price: number | null
          quantity: number | null
          seller_id: string
          status: string
          taken_down: boolean
          title: string
          trade: string
          unit: string
          updated_at: string
        }
        Insert: {
          business_name?: string
          category: string
          condition?: string
          created_at?: string
          currency?: string
          details?: string
          export_details?: Json
          id?: string
          images?: string[]
          international?: boolean
          location: string
          minimum_order?: number | null
          phone?: string
          price?: number | null
          quantity?: number | null
          seller_id: string
          status?: string
          taken_down?: boolean
          title: string
          trade: string
          unit: string
          updated_at?: string
        }
        Update: {
          business_name?: string
          category?: string
          condition?: string
          created_at?: string
          currency?: string
          details?: string
          export_details?: Json
          id?: string
          images?: string[]
          international?: boolean
          location?: string
          minimum_order?: number | null
          phone?: string
          price?: number | null
          quantity?: number | null
          seller_id?: string
          status?: string
          taken_down?: boolean
          title?: string
          trade?: string
          unit?: string
          updated_at?: string
        }
        Relationships: [
          { foreignKeyName: 'tav_market_items_seller_id_fkey'; columns: ['seller_id']; isOneToOne: false; referencedRelation: 'profiles'; referencedColumns: ['id'] },
        ]
      }
      /**
       * The direction matters: `follower_id` is the one who follows and `following_id` the one
       * followed. With A as follower and B as followed, B's followers are found by filtering
       * `following_id` on B. `status` belongs to the link, so counting rows without looking at it
       * counts each state alike.
       */
      tav_member_follows: {
        Row: {
          created_at: string
          follower_id: string
          following_id: string
          id: string
          status: string
        }
        Insert: {
          created_at?: string
          follower_id: string
          following_id: string
          id?: string
          status?: string
        }
        Update: {
          created_at?: string
          follower_id?: string
          following_id?: string
          id?: string
          status?: string
        }
        /**
         * Two keys to `profiles` again, so a join has to name the constraint for the side it
         * wants. Swapping the names still compiles and shows the wrong person.
         */
        Relationships: [
          { foreignKeyName: 'tav_member_follows_follower_id_fkey'; columns: ['follower_id']; isOneToOne: false; referencedRelation: 'profiles'; referencedColumns: ['id'] },
          { foreignKeyName: 'tav_member_follows_following_id_fkey'; columns: ['following_id']; isOneToOne: false; referencedRelation: 'profiles'; referencedColumns: ['id'] },
        ]
      }
      /**
       * A repost is a link to the original thread and copies none of its content, so an edit to
       * the thread shows through. Unlike a like, the user must be given on insert.
       */
      tav_post_reposts: {
        Row: {
          created_at: string
          id: string
          thread_id: string
          user_id: string
        }
        Insert: {
          created_at?: string
          id?: string
          thread_id: string
          user_id: string
        }
        Update: {
          created_at?: string
          id?: string
          thread_id?: string
          user_id?: string
        }
        Relationships: [
          { foreignKeyName: 'tav_post_reposts_thread_id_fkey'; columns: ['thread_id']; isOneToOne: false; referencedRelation: 'threads'; referencedColumns: ['id'] },
        ]
      }
      /**
       * Both columns are optional on insert, so `{}` compiles and leaves id and expiry to the
       * database. Whether an event still runs is read from `expires_at`, compared with the present
       * time.
       */
      tav_santa_events: {
        Row: {
          expires_at: string
          id: string
        }
        Insert: {
          expires_at?: string
          id?: string
        }
        Update: {
          expires_at?: string
          id?: string
        }
        Relationships: []
      }
      /**
       * `number` here is a column name as well as its type. Unlike the ids typed `never`, this
       * `id` may be written, so an insert can address a fixed row on purpose.
       */
      tav_site_edition: {
        Row: {
          id: number
          number: number
        }
        Insert: {
          id?: number
          number?: number
        }
        Update: {
          id?: number
          number?: number
        }
        Relationships: []
      }
      /**
       * Keyed one-to-one on the thread, so a thread has at most one such row and a join from
       * `threads` gives an object or null. `at` may be omitted on insert.
       */
      tav_taken_down: {
        Row: {
          at: string
          post_id: string
        }
        Insert: {
          at?: string
          post_id: string
        }
        Update: {
          at?: string
          post_id?: string
        }
        Relationships: [
          { foreignKeyName: 'tav_taken_down_post_id_fkey'; columns: ['post_id']; isOneToOne: true; referencedRelation: 'threads'; referencedColumns: ['id'] },
        ]
      }
      /**
       * `topics` is JSON without a declared shape, and an update replaces the value whole. To add
       * a topic, read the current value, check that it has the expected form, and write back the
       * combined result.
       */
      tav_told: {
        Row: {
          id: string
          member_id: string
          topics: Json
        }
        Insert: {
          id?: string
          member_id: string
          topics?: Json
        }
        Update: {
          id?: string
          member_id?: string
          topics?: Json
        }
        Relationships: []
      }
      /**
       * The central post table: likes, replies, reposts, takedowns, prize runs and activity
       * notices all hold keys to it. `title` is the one column an insert must supply.
       */
      threads: {
        Row: {
          author_id: string
          body: string
          category: string
          created_at: string
          edited_at: string | null
          id: string
          images: string[]
          /**
           * Kept apart from `created_at` and `edited_at`, so a list can be ordered by activity
           * without scanning replies. Choose the column deliberately: ordering by `created_at`
           * leaves an old thread with new replies far down.
           */
          last_activity_at: string
          pinned: boolean
          status: string
          title: string
        }
        Insert: {
          author_id?: string
          body?: string
          category?: string
          created_at?: string
          edited_at?: string | null
          id?: string
          images?: string[]
          last_activity_at?: string
          pinned?: boolean
          status?: string
          title: string
        }
        Update: {
          author_id?: string
          body?: string
          category?: string
          created_at?: string
          edited_at?: string | null
          id?: string
          images?: string[]
          last_activity_at?: string
          pinned?: boolean
          status?: string
          title?: string
        }
        Relationships: []
      }
      /**
       * `coming_from` is required, so an attendance row cannot omit the origin. There is no id;
       * withdrawing means deleting by event and user together.
       */
      town_event_rsvps: {
        Row: {
          coming_from: string
          event_id: string
          user_id: string
        }
        Insert: {
          coming_from: string
          event_id: string
          user_id?: string
        }
        Update: {
          coming_from?: string
          event_id?: string
          user_id?: string
        }
        Relationships: [
          { foreignKeyName: 'town_event_rsvps_event_id_fkey'; columns: ['event_id']; isOneToOne: false; referencedRelation: 'town_events'; referencedColumns: ['id'] },
        ]
      }
      /**
       * `ends_at` is nullable, so an event may have no stated end and a duration cannot be
       * computed without a check. A filter on `ends_at` later than now would also drop these
       * events.
       */
      town_events: {
        Row: {
          created_by: string | null
          details: string
          ends_at: string | null
          id: string
          kind: string
          place: string
          /**
           * The unit is part of the column name and there is no currency column, unlike on market
           * items. Keep the suffix on variables that hold the value, so that amounts in different
           * units are not added together.
           */
          price_kobo: number
          starts_at: string
          status: string
          title: string
        }
        Insert: {
          created_by?: string | null
          details?: string
          ends_at?: string | null
          id?: string
          kind: string
          place?: string
          price_kobo?: number
          starts_at: string
          status?: string
          title: string
        }
        Update: {
          created_by?: string | null
          details?: string
          ends_at?: string | null
          id?: string
          kind?: string
          place?: string
          price_kobo?: number
          starts_at?: string
          status?: string
          title?: string
        }
        Relationships: []
      }
      /**
       * `seen_at` is null until a viewing time is stored, so the warnings still to be shown are
       * those where it is null. Show the message before writing the time, or a failure in between
       * would hide a warning nobody saw.
       */
      warnings: {
        Row: {
          created_at: string
          id: string
          message: string
          seen_at: string | null
          user_id: string
        }
        Insert: {
          created_at?: string
          id?: string
          message: string
          seen_at?: string | null
          user_id: string
        }
        Update: {
          created_at?: string
          id?: string
          message?: string
          seen_at?: string | null
          user_id?: string
        }
        Relationships: []
      }
    }
    /**
     * The columns are all nullable here, even ids, because Postgres does not carry not-null rules
     * over to view columns. Callers must narrow the fields they need, for example by skipping rows
     * whose `id` is null, before passing them to code that expects plain strings.
     */
    Views: {
      tav_heritage_entries: {
        Row: {
          account_type: string | null
          author_id: string | null
          body: string | null
          category: string | null
          created_at: string | null
          credit: string | null
          date_note: string | null
          id: string | null
          media: Json | null
          review_note: string | null
          source_name: string | null
          source_url: string | null
          status: string | null
          title: string | null
          updated_at: string | null
          version: number | null
          year: number | null
        }
        /**
         * A view gets write shapes too, with each column optional, so `{}` compiles. The compiler
         * gives no help in finding required fields. `tav_heritage_submit` is the declared function
         * for sending an entry and returns a string.
         */
        Insert: {
          account_type?: string | null
          author_id?: string | null
          body?: string | null
          category?: string | null
          created_at?: string | null
          credit?: string | null
          date_note?: string | null
          id?: string | null
          media?: Json | null
          review_note?: string | null
          source_name?: string | null
          source_url?: string | null
          status?: string | null
          title?: string | null
          updated_at?: string | null
          version?: number | null
          year?: number | null
        }
        Update: {
          account_type?: string | null
          author_id?: string | null
          body?: string | null
          category?: string | null
          created_at?: string | null
          credit?: string | null
          date_note?: string | null
          id?: string | null
          media?: Json | null
          review_note?: string | null
          source_name?: string | null
          source_url?: string | null
          status?: string | null
          title?: string | null
          updated_at?: string | null
          version?: number | null
          year?: number | null
        }
        Relationships: []
      }
      /**
       * `items` and `shop` are JSON held with the sale, so lines and shop details come with the
       * row and need no join, but must be narrowed before use. Paid and total are separate numbers
       * and may differ; null-check both before subtracting.
       */
      tav_pos_sales: {
        Row: {
          branch_id: string | null
          created_at: string | null
          customer: string | null
          id: string | null
          items: Json | null
          method: string | null
          owner_id: string | null
          paid_kobo: number | null
          receipt_no: string | null
          request_id: string | null
          shop: Json | null
          status: string | null
          total_kobo: number | null
          void_reason: string | null
        }
        Insert: {
          branch_id?: string | null
          created_at?: string | null
          customer?: string | null
          id?: string | null
          items?: Json | null
          method?: string | null
          owner_id?: string | null
          paid_kobo?: number | null
          receipt_no?: string | null
          request_id?: string | null
          shop?: Json | null
          status?: string | null
          total_kobo?: number | null
          void_reason?: string | null
        }
        Update: {
          branch_id?: string | null
          created_at?: string | null
          customer?: string | null
          id?: string | null
          items?: Json | null
          method?: string | null
          owner_id?: string | null
          paid_kobo?: number | null
          receipt_no?: string | null
          request_id?: string | null
          shop?: Json | null
          status?: string | null
          total_kobo?: number | null
          void_reason?: string | null
        }
        Relationships: []
      }
    }
    /**
     * These are called through `rpc(name, args)`, and arguments are matched by name, so the keys
     * must stay as written. A key with `?` may be left out, and the SQL default then applies;
     * sending null overrides that default. A key typed `string | null` without `?` has to be
     * present, even when its value is null.
     */
    Functions: {
      award_monthly_badges: {
        /**
         * Describes a function without arguments: an object with no usable keys, since a property
         * would need a value of type `never`. Call it with the name alone.
         */
        Args: Record<PropertyKey, never>
        Returns: number
      }
      badge_holders: {
        Args: Record<PropertyKey, never>
        Returns: string[]
      }
      /**
       * Returns a list, so on a day without matches expect an empty array and not null. `message`
       * comes ready-made from the database, so callers display it and need not compose it.
       */
      birthday_today: {
        Args: Record<PropertyKey, never>
        Returns: { user_id: string; display_name: string; message: string; celebrated_on: string }[]
      }
      challenge_entry_count: {
        Args: {
          p_challenge: string | null
        }
        Returns: number
      }
      /**
       * The numbers in `choice` have the same type as `poll_choice` on entries. Look results up by
       * `choice` and not by position in the array, since the type promises neither an order nor a
       * row for each option.
       */
      challenge_poll_results: {
        Args: {
          p_challenge: string | null
        }
        Returns: { choice: number; answers: number }[]
      }
      challenge_results: {
        Args: {
          p_challenge: string | null
        }
        Returns: Json
      }
      /**
       * Gathers in one call what would otherwise take the groups, the memberships and the latest
       * message. Postgres does not record nullability for a function's output columns, so the
       * plain `string` on the `last_` fields is no promise; guard them for a group that has no
       * messages.
       */
      chat_group_cards: {
        Args: Record<PropertyKey, never>
        Returns: { id: string; slug: string; name: string; kind: string; colour: string; blurb: string; is_placeholder: boolean; archived: boolean; member_count: number; joined: boolean; last_body: string; last_author: string; last_at: string }[]
      }
      clear_prize_flag: {
        Args: {
          p_flag: number | null
          p_note: string | null
        }
        /**
         * `undefined` stands for a function that returns nothing. Success is seen from the absence
         * of an error in the response, so check `error` and do not wait for data.
         */
        Returns: undefined
      }
      confirm_challenge_winners: {
        Args: {
          p_challenge: string | null
        }
        Returns: Json
      }
      disqualify_winner: {
        Args: {
          p_payout: string | null
          p_reason: string | null
        }
        Returns: undefined
      }
      /**
       * Returns the other person's id and name directly, so the caller need not work out which
       * side of the link it is on. `id` belongs to the connection and `other_id` to the person;
       * removing a link and opening a profile need different ones.
       */
      family_connections: {
        Args: Record<PropertyKey, never>
        Returns: { id: string; other_id: string; other_name: string; country: string }[]
      }
      family_requests: {
        Args: Record<PropertyKey, never>
        Returns: { id: string; direction: string; other_id: string; other_name: string }[]
      }
      find_family_matches: {
        Args: Record<PropertyKey, never>
        Returns: { relative_id: string; country: string; match_score: number }[]
      }
      get_prize_details: {
        Args: {
          p_payout: string | null
        }
        Returns: Json
      }
      /**
       * One function serves several operations, chosen by `p_action`, with the details in a JSON
       * argument. The compiler checks neither the action word nor which details it needs, so a
       * thin wrapper per action is the place to give them proper types.
       */
      home_abroad_circle: {
        Args: {
          p_action: string | null
          p_circle: string | null
          p_data?: Json | null
          p_id?: string | null
        }
        Returns: Json
      }
      home_abroad_data: {
        Args: {
          p_known?: string | null
        }
        Returns: Json
      }
      home_abroad_save: {
        Args: {
          p_data: Json | null
        }
        Returns: undefined
      }
      /**
       * Takes no arguments, so it cannot be asked about a particular member by id. To check
       * somebody else, look for their row in `hosts`.
       */
      is_host: {
        Args: Record<PropertyKey, never>
        Returns: boolean
      }
      live_audio_state: {
        Args: {
          p_session: string | null
        }
        Returns: Json
      }
      live_hand_queue: {
        Args: {
          p_session: string | null
        }
        Returns: Json
      }
      mark_prize_paid: {
        Args: {
          p_payout: string | null
        }
        Returns: undefined
      }
      member_group_action: {
        Args: {
          p_action: string | null
          p_data?: Json | null
          p_group?: string | null
          p_id?: string | null
        }
        Returns: Json
      }
      member_group_candidates: {
        Args: {
          p_search?: string | null
        }
        Returns: Json
      }
      member_group_list: {
        Args: {
          p_room?: string | null
        }
        Returns: Json
      }
      member_group_snapshot: {
        Args: {
          p_group: string | null
        }
        Returns: Json
      }
      /**
       * `id` is the string that the payout functions take as `p_payout`: `mark_prize_paid`,
       * `disqualify_winner`, `get_prize_details` and `submit_prize_details`. Do not pass `user_id`
       * there, although it is also a string. `p_all` may be omitted.
       */
      prize_payout_list: {
        Args: {
          p_all?: boolean | null
        }
        Returns: { id: string; month: string; place: number; amount: number; status: string; cancel_reason: string; paid_at: string; paid_by: string; details_sent: boolean; minor: boolean; user_id: string; score: number }[]
      }
      /**
       * All six arguments must be present. It covers the subscription and the chat and daily
       * switches; there is no parameter for the activity, groups or hands switches, so those have
       * to be saved in another way.
       */
      push_save: {
        Args: {
          p_auth: string | null
          p_chat: boolean | null
          p_daily: boolean | null
          p_endpoint: string | null
          p_p256dh: string | null
          p_ua: string | null
        }
        Returns: string
      }
      record_sponsor_click: {
        Args: {
          /**
           * Has no `p_` prefix, unlike most arguments here. Since arguments go by name, writing
           * `p_sponsor` would fail to find the function.
           */
          sponsor: string | null
        }
        Returns: undefined
      }
      /**
       * No user id is among the arguments, so a caller cannot name whose birthday is being set.
       * Day and month are both numbers and adjacent in meaning; for 5 March send `p_day: 5,
       * p_month: 3`, with the keys spelt out because swapped values still compile.
       */
      set_my_birthday: {
        Args: {
          p_day: number | null
          p_enabled: boolean | null
          p_month: number | null
        }
        Returns: undefined
      }
      srv_mail_tried: {
        Args: {
          p_failure: string | null
          p_id: string | null
        }
        Returns: undefined
      }
      srv_payment_asked: {
        Args: {
          p_reference: string | null
        }
        Returns: Json
      }
      /**
       * Shares `p_reference` with `srv_payment_asked`, so the same reference string must be passed
       * to both for them to concern one payment. Amount and currency are separate arguments and
       * should come from the same source.
       */
      srv_payment_heard: {
        Args: {
          p_amount: number | null
          p_currency: string | null
          p_reference: string | null
          p_status: string | null
        }
        Returns: Json
      }
      /**
       * Takes two lists, so one call can report a whole batch. Put each identifier in the list
       * that fits its outcome, and pass an empty array for a list with nothing in it, since both
       * keys must be present.
       */
      srv_pushes_tried: {
        Args: {
          p_gone: string[] | null
          p_sent: string[] | null
        }
        Returns: undefined
      }
      srv_room_rights: {
        Args: {
          p_member: string | null
          p_room: string | null
        }
        Returns: string[]
      }
      srv_take_mails: {
        Args: Record<PropertyKey, never>
        Returns: Json
      }
      srv_take_pushes: {
        Args: Record<PropertyKey, never>
        Returns: Json
      }
      srv_take_room_orders: {
        Args: Record<PropertyKey, never>
        Returns: Json
      }
      /**
       * The two guardian fields may be omitted, while the bank fields and the payout id are
       * required keys. The `minor` flag in `prize_payout_list` tells the caller whether a payout
       * concerns a minor, so a form can decide whether to ask for them.
       */
      submit_prize_details: {
        Args: {
          p_account_name: string | null
          p_account_number: string | null
          p_bank_name: string | null
          p_guardian_name?: string | null
          p_guardian_relationship?: string | null
          p_payout: string | null
        }
        Returns: undefined
      }
      tav_activity: {
        Args: {
          p_before: string | null
          p_days: string[] | null
        }
        Returns: Json
      }
      tav_admin_control: {
        Args: {
          p_action: string | null
          p_data?: Json | null
        }
        Returns: Json
      }
      tav_artisan_action: {
        Args: {
          p_action: string | null
          p_artisan?: string | null
          p_note?: string | null
          p_reason?: string | null
        }
        Returns: undefined
      }
      /**
       * Every filter is optional, so `{}` is a valid call. `p_offset` supports paging by position:
       * with pages of 20, the third page starts at 40. Rows added between two calls shift the
       * positions, so merge pages by id to avoid duplicates.
       */
      tav_artisan_directory: {
        Args: {
          p_area?: string | null
          p_offset?: number | null
          p_query?: string | null
          p_review?: boolean | null
          p_trade?: string | null
        }
        Returns: Json
      }
      tav_artisan_report_details: {
        Args: {
          p_artisan: string | null
        }
        Returns: Json
      }
      tav_artisan_save: {
        Args: {
          p_data: Json | null
        }
        Returns: undefined
      }
      tav_board: {
        Args: {
          p_held?: string[] | null
        }
        Returns: Json
      }
      tav_call_action: {
        Args: {
          p_action: string | null
          p_call: string | null
        }
        Returns: undefined
      }
      tav_call_candidates: {
        Args: {
          p_call: string | null
        }
        Returns: Json
      }
      tav_call_group_action: {
        Args: {
          p_action: string | null
          p_call: string | null
        }
        Returns: undefined
      }
      tav_call_inbox: {
        Args: Record<PropertyKey, never>
        Returns: Json
      }
      tav_call_info: {
        Args: {
          p_call: string | null
        }
        Returns: Json
      }
      tav_call_invite: {
        Args: {
          p_call: string | null
          p_user: string | null
        }
        Returns: undefined
      }
      tav_call_log: {
        Args: {
          p_limit?: number | null
        }
        Returns: Json
      }
      tav_call_pass: {
        Args: {
          p_call: string | null
        }
        Returns: Json
      }
      /**
       * Returns a string and not JSON, while `tav_call_info`, `tav_call_pass` and the action
       * functions take `p_call` as a string. `p_id` may be omitted; `p_thread` must be present.
       */
      tav_call_start: {
        Args: {
          p_id?: string | null
          p_thread: string | null
        }
        Returns: string
      }
      tav_cards: {
        Args: {
          p_posts: string[] | null
        }
        Returns: Json
      }
      tav_chat_contacts: {
        Args: {
          q?: string | null
        }
        Returns: Json
      }
      tav_chat_direct_action: {
        Args: {
          action: string | null
          peer?: string | null
          thread?: string | null
        }
        Returns: string
      }
      tav_chat_list: {
        Args: Record<PropertyKey, never>
        Returns: Json
      }
      /**
       * The one-letter keys here and on the neighbouring chat functions are the real parameter
       * names. They have to be sent exactly so; for readable code, wrap the call and map longer
       * names onto them in one place.
       */
      tav_chat_message_action: {
        Args: {
          a: string | null
          m: string | null
          v?: string | null
        }
        Returns: undefined
      }
      tav_chat_moderation: {
        Args: {
          s: string | null
          t: string | null
        }
        Returns: Json
      }
      tav_chat_preference: {
        Args: {
          a: boolean | null
          m: boolean | null
          s: string | null
          t: string | null
        }
        Returns: undefined
      }
      tav_chat_seen: {
        Args: {
          s: string | null
          t: string | null
          typing?: boolean | null
        }
        Returns: undefined
      }
      tav_chat_send: {
        Args: {
          b?: string | null
          f?: string | null
          p_id?: string | null
          r?: string | null
          s: string | null
          t: string | null
        }
        Returns: string
      }
      /**
       * `p_since` is optional, so a first load can leave it out and later calls can send it. The
       * result is JSON in either case, so narrow it at the boundary and hand typed data to the
       * rest of the code.
       */
      tav_chat_snapshot: {
        Args: {
          p_since?: string | null
          s: string | null
          t: string | null
        }
        Returns: Json
      }
      tav_chat_upload: {
        Args: {
          m: string | null
          n: string | null
          p_id?: string | null
          s: string | null
          t: string | null
          z: number | null
        }
        Returns: Json
      }
      tav_comments: {
        Args: {
          p_most?: number | null
          p_post: string | null
        }
        Returns: Json
      }
      tav_counts: {
        Args: {
          p_posts: string[] | null
        }
        Returns: Json
      }
      tav_edit_update: {
        Args: {
          p_body: string | null
          p_post: string | null
        }
        Returns: undefined
      }
      tav_email_prefs_get: {
        Args: Record<PropertyKey, never>
        Returns: Json
      }
      /**
       * Both switches must be sent together, so changing one means sending the other's present
       * value as well. Read them first with `tav_email_prefs_get`; passing a guess for the
       * unchanged one would overwrite it.
       */
      tav_email_prefs_set: {
        Args: {
          p_comments: boolean | null
          p_live: boolean | null
        }
        Returns: undefined
      }
      tav_email_unsubscribe: {
        Args: {
          p_token: string | null
          p_what: string | null
        }
        Returns: string
      }
      tav_feed_news: {
        Args: {
          p_known?: Json | null
          p_members?: string[] | null
          p_posts?: string[] | null
        }
        Returns: Json
      }
      tav_follow_action: {
        Args: {
          p_action: string | null
          p_target: string | null
        }
        Returns: undefined
      }
      tav_ground: {
        Args: {
          p_action: string | null
          p_case?: string | null
          p_data?: Json | null
          p_id?: string | null
        }
        Returns: Json
      }
      tav_ground_referral: {
        Args: {
          p_action: string | null
          p_case?: string | null
          p_data?: Json | null
          p_ref?: string | null
        }
        Returns: Json
      }
      tav_heritage_attach: {
        Args: {
          p_id: string | null
          p_media: Json | null
        }
        Returns: undefined
      }
      /**
       * `p_version` is a required key here and optional in `tav_heritage_submit`. It matches the
       * numeric `version` column of the entries view, so send the version that was on screen when
       * the reviewer decided, not one fetched just before the call.
       */
      tav_heritage_review: {
        Args: {
          p_action: string | null
          p_id: string | null
          p_note: string | null
          p_version: number | null
        }
        Returns: undefined
      }
      tav_heritage_staff: {
        Args: Record<PropertyKey, never>
        Returns: boolean
      }
      tav_heritage_submit: {
        Args: {
          p_data: Json | null
          p_id?: string | null
          p_new?: string | null
          p_version?: number | null
        }
        Returns: string
      }
      tav_inbox: {
        Args: Record<PropertyKey, never>
        Returns: Json
      }
      tav_inbox_count: {
        Args: Record<PropertyKey, never>
        Returns: number
      }
      /**
       * `p_id` may be left out, so a call without it compiles. Pass the id explicitly when one
       * item is meant, and check that the variable is set: an undefined value is dropped from the
       * request and becomes the call without an id.
       */
      tav_inbox_read: {
        Args: {
          p_id?: string | null
        }
        Returns: undefined
      }
      tav_live_close: {
        Args: {
          p_session: string | null
        }
        Returns: Json
      }
      tav_live_host: {
        Args: {
          p_session: string | null
        }
        Returns: string
      }
      tav_live_invitation_prepare: {
        Args: {
          p_invitation: string | null
        }
        Returns: undefined
      }
      tav_live_link_join: {
        Args: {
          p_token: string | null
        }
        Returns: Json
      }
      tav_live_link_request: {
        Args: {
          p_reason: string | null
        }
        Returns: Json
      }
      tav_live_link_self: {
        Args: Record<PropertyKey, never>
        Returns: Json
      }
      tav_live_link_settings: {
        Args: {
          p_session: string | null
        }
        Returns: Json
      }
      tav_live_lock: {
        Args: {
          p_locked: boolean | null
          p_members: string[] | null
          p_session: string | null
        }
        Returns: Json
      }
      tav_live_my_rights: {
        Args: {
          p_session: string | null
        }
        Returns: Json
      }
      tav_live_pass: {
        Args: {
          p_session: string | null
        }
        Returns: Json
      }
      tav_live_prepare_session: {
        Args: {
          p_session: string | null
        }
        Returns: undefined
      }
      tav_live_review_session: {
        Args: {
          p_approve: boolean | null
          p_note: string | null
          p_request: string | null
          p_user: string | null
        }
        Returns: undefined
      }
      tav_live_start_access: {
        Args: Record<PropertyKey, never>
        Returns: Json
      }
      tav_live_turn: {
        Args: {
          p_session: string | null
          p_target: string | null
          p_turn: string | null
        }
        Returns: Json
      }
      tav_market_news: {
        Args: {
          p_since: string | null
        }
        Returns: Json
      }
      /**
       * `p_item` and `p_id` are separate arguments with different rules: the first must be present
       * but may be null, the second may be missing altogether. The listing travels as JSON in
       * `p_data`, so the table's Insert type does not check its fields unless the caller applies
       * it.
       */
      tav_market_save: {
        Args: {
          p_data: Json | null
          p_id?: string | null
          p_item: string | null
        }
        Returns: string
      }
      tav_market_status: {
        Args: {
          p_item: string | null
          p_status: string | null
        }
        Returns: undefined
      }
      tav_meeting_cancel_wait: {
        Args: {
          p_session: string | null
        }
        Returns: undefined
      }
      /**
       * One call for several meeting commands. Target, role and value are optional because not
       * each command needs them, which also means the compiler will not notice when one that a
       * command does need is missing.
       */
      tav_meeting_control: {
        Args: {
          p_command: string | null
          p_role?: string | null
          p_session: string | null
          p_target?: string | null
          p_value?: boolean | null
        }
        Returns: Json
      }
      tav_meeting_state: {
        Args: {
          p_session: string | null
        }
        Returns: Json
      }
      tav_member_limits_self: {
        Args: Record<PropertyKey, never>
        Returns: Json
      }
      tav_members: {
        Args: {
          p_text?: string | null
        }
        Returns: Json
      }
      tav_my_post_views: {
        Args: Record<PropertyKey, never>
        Returns: Json
      }
      /**
       * The amount is a bare number with no currency argument beside it, so the caller must know
       * the unit before calling. Purpose and email are required keys, while target, network and
       * extra data may be omitted.
       */
      tav_pay_begin: {
        Args: {
          p_amount: number | null
          p_email: string | null
          p_meta?: Json | null
          p_network?: string | null
          p_purpose: string | null
          p_target?: string | null
        }
        Returns: Json
      }
      tav_pos_branch_save: {
        Args: {
          p_address: string | null
          p_id: string | null
          p_name: string | null
        }
        Returns: undefined
      }
      tav_pos_product_save: {
        Args: {
          p_data: Json | null
          p_id: string | null
        }
        Returns: undefined
      }
      /**
       * The whole basket goes in one call as JSON, together with branch, method and amount paid,
       * so a caller does not write sale lines one at a time. `p_request` is required; keep one
       * value for one checkout attempt so that a resend can be recognised as the same request.
       */
      tav_pos_v2_checkout: {
        Args: {
          p_branch: string | null
          p_customer: string | null
          p_items: Json | null
          p_method: string | null
          p_paid: number | null
          p_request: string | null
        }
        Returns: Json
      }
      tav_pos_v2_snapshot: {
        Args: {
          p_branch: string | null
        }
        Returns: Json
      }
      /**
       * `p_expected` is passed next to `p_quantity`, and the two must not be swapped, as both are
       * numbers. Take the expected value from the snapshot the user was looking at, for example 12
       * on screen, and not from a fresh read.
       */
      tav_pos_v2_stock: {
        Args: {
          p_branch: string | null
          p_expected: number | null
          p_id?: string | null
          p_mode: string | null
          p_product: string | null
          p_quantity: number | null
          p_reason: string | null
        }
        Returns: undefined
      }
      tav_pos_v3_shop_save: {
        Args: {
          p_address: string | null
          p_email: string | null
          p_logo: string | null
          p_name: string | null
          p_note: string | null
        }
        Returns: undefined
      }
      tav_pos_void: {
        Args: {
          p_reason: string | null
          p_sale: string | null
        }
        Returns: undefined
      }
      /**
       * All arguments are optional, so `{}` asks for a list without filters. `p_after` is JSON and
       * not a number, so it is not an offset; treat it as a value to hand on, and drop it when
       * category, sort or text changes, because it belongs to the previous list.
       */
      tav_posts: {
        Args: {
          p_after?: Json | null
          p_category?: string | null
          p_sort?: string | null
          p_text?: string | null
        }
        Returns: Json
      }
      tav_public_follow_counts: {
        Args: Record<PropertyKey, never>
        Returns: Json
      }
      tav_record_post_view: {
        Args: {
          p_post: string | null
        }
        Returns: undefined
      }
      tav_referral_claim: {
        Args: {
          p_code: string | null
        }
        Returns: Json
      }
      tav_referral_dashboard: {
        Args: Record<PropertyKey, never>
        Returns: Json
      }
      tav_referral_review: {
        Args: {
          p_action: string | null
          p_note: string | null
          p_week: string | null
        }
        Returns: undefined
      }
      /**
       * The same call makes and undoes a repost, depending on `p_undo`. Send true or false
       * explicitly; null also compiles because function arguments are typed as nullable.
       */
      tav_repost: {
        Args: {
          p_post: string | null
          p_undo: boolean | null
        }
        Returns: undefined
      }
      tav_roomcall: {
        Args: {
          p_slug: string | null
        }
        Returns: string
      }
      tav_santa_broadcast: {
        Args: Record<PropertyKey, never>
        Returns: Json
      }
      tav_santa_event: {
        Args: Record<PropertyKey, never>
        Returns: Json
      }
      tav_search: {
        Args: {
          p_words: string[] | null
        }
        Returns: Json
      }
      tav_search_counts: {
        Args: {
          p_words: string[] | null
        }
        Returns: Json
      }
      tav_site_public_content: {
        Args: Record<PropertyKey, never>
        Returns: Json
      }
      tav_staff_manage: {
        Args: {
          p_action: string | null
          p_data?: Json | null
        }
        Returns: Json
      }
      tav_staff_public_opportunities: {
        Args: Record<PropertyKey, never>
        Returns: Json
      }
      tav_staff_self: {
        Args: Record<PropertyKey, never>
        Returns: Json
      }
      tav_staff_work: {
        Args: {
          p_action: string | null
          p_data?: Json | null
        }
        Returns: Json
      }
      tav_viveverove_owner_upload: {
        Args: Record<PropertyKey, never>
        Returns: boolean
      }
      tav_voting: {
        Args: {
          p_action: string | null
          p_data?: Json | null
          p_id?: string | null
          p_poll?: string | null
        }
        Returns: Json
      }
      /**
       * Has the same signature as `tavro_whot`: action, code and JSON data, with all three keys
       * required even when an action has no data. The compiler therefore cannot catch a call sent
       * to the wrong one of the two, so keep the function name beside the game it belongs to.
       */
      tavro_ludo: {
        Args: {
          p_action: string | null
          p_code: string | null
          p_data: Json | null
        }
        Returns: Json
      }
      tavro_whot: {
        Args: {
          p_action: string | null
          p_code: string | null
          p_data: Json | null
        }
        Returns: Json
      }
      /**
       * One call covers many events, which avoids a query for each card on a list. Match results
       * by `event_id` and fall back to 0 when an event has no row, since the type does not promise
       * one row per requested id.
       */
      town_event_counts: {
        Args: {
          p_events?: string[] | null
        }
        Returns: { event_id: string; coming: number; from_nigeria: number; from_abroad: number }[]
      }
      town_event_tickets: {
        Args: Record<PropertyKey, never>
        Returns: string[]
      }
    }
    /**
     * An empty object type: no database enums are declared, which is why status, kind and role
     * columns are plain strings. Narrower unions have to be declared in application code and
     * checked there when rows are read.
     */
    Enums: Record<never, never>
    /**
     * Empty like the enums, but the key stays because the schema shape that supabase-js and its
     * helper types work with includes it.
     */
    CompositeTypes: Record<never, never>
  }
}
